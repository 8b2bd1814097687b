/*
 * Holds the wording for settling a synchronisation conflict between this workstation and the
 * Cloud, each text written in French, English and Portuguese, in that order. The texts follow one
 * decision: what happened, how the two versions differ, the choice between keeping the local
 * changes and taking the Cloud version, a confirmation for each choice, and a closing message.
 * Placeholders in braces, such as {localVersion}, are plain characters here, so the code that
 * shows a sentence has to fill them in. Nothing runs beyond building the constant, which index.ts
 * places in apiCloud under the key conflicts.
 */
import type { TextTree } from "../../text.ts";

/**
 * Position in a tuple decides the language, so entries may not be swapped or left out. Placeholder
 * names must be spelt alike in all three texts: {localVersion} and {cloudVersion} in
 * versionConflict, {count} and {items} in localOnly, remoteOnly and changed, {count} alone in
 * moreDifferences. With count 2 and items "A, B", the English localOnly reads "Only on this
 * workstation (2): A, B." decisionHelp names the buttons by their labels, so rewording keepLocal
 * or useRemote means rewording the help too. comparisonUnavailable says the versions are shown
 * above, which ties it to a place below them on the screen.
 */
export const conflicts = {
  title: ["Conflits à résoudre", "Conflicts to resolve", "Conflitos a resolver"],
  none: ["Aucun conflit ouvert", "No open conflicts", "Nenhum conflito aberto"],
  noneDescription: ["Aucune modification concurrente ne nécessite une décision.", "No competing changes need a decision.", "Nenhuma alteração simultânea exige uma decisão."],
  explanation: ["Ce qui s’est passé", "What happened", "O que aconteceu"],
  versions: ["Versions", "Versions", "Versões"],
  versionConflict: [
    "Un autre appareil a modifié ces données pendant que ce poste préparait ses changements. Votre version {localVersion} ne peut pas remplacer automatiquement la version Cloud {cloudVersion}.",
    "Another device changed this data while this workstation was preparing its changes. Your version {localVersion} cannot replace the Cloud version {cloudVersion} by itself.",
    "Outro dispositivo alterou estes dados enquanto também eram alterados neste posto. A versão {localVersion} deste posto não pode substituir automaticamente a versão {cloudVersion} da Cloud.",
  ],
  idempotencyConflict: [
    "Le Cloud possède déjà une opération différente avec la même identité. La modification locale ne peut pas être renvoyée automatiquement.",
    "The Cloud already has a different operation with the same identity. The local change cannot be sent again by itself.",
    "A Cloud já tem uma operação diferente com o mesmo identificador. A alteração local não pode ser reenviada automaticamente.",
  ],
  sameBusinessData: ["Les données métier sont identiques. Seules les métadonnées techniques de synchronisation diffèrent.", "The shop’s data is the same. Only technical synchronisation data differs.", "Os dados da loja são idênticos. Só diferem os metadados técnicos de sincronização."],
  localOnly: ["Présent uniquement sur ce poste ({count}) : {items}.", "Only on this workstation ({count}): {items}.", "Apenas neste posto ({count}): {items}."],
  remoteOnly: ["Présent uniquement dans le Cloud ({count}) : {items}.", "Only in the Cloud ({count}): {items}.", "Apenas na Cloud ({count}): {items}."],
  changed: ["Modifié différemment sur les deux appareils ({count}) : {items}.", "Changed differently on the two devices ({count}): {items}.", "Alterado de forma diferente nos dois dispositivos ({count}): {items}."],
  moreDifferences: ["{count} autre(s) différence(s) ne sont pas affichée(s).", "Other differences not shown: {count}.", "Outras diferenças não apresentadas: {count}."],
  comparisonUnavailable: [
    "Le détail des différences n’est pas encore disponible localement. Les versions en concurrence sont affichées ci-dessus.",
    "The differences are not available here yet. The competing versions are shown above.",
    "Os detalhes das diferenças ainda não estão disponíveis localmente. As versões em conflito são apresentadas acima.",
  ],
  unnamedItem: ["Élément sans nom", "Item without a name", "Elemento sem nome"],
  decisionHelp: [
    "Conserver local renvoie les changements de ce poste sur la version Cloud actuelle. Utiliser Cloud abandonne l’événement local concerné.",
    "“Keep local” sends the changes of this workstation again, on top of the current Cloud version. “Use Cloud” drops the local event concerned.",
    "“Manter local” reenvia as alterações deste posto sobre a versão atual da Cloud. “Usar Cloud” abandona o evento local em causa.",
  ],
  keepLocal: ["Conserver local", "Keep local", "Manter local"],
  useRemote: ["Utiliser Cloud", "Use Cloud", "Usar Cloud"],
  confirmKeepLocal: ["Conserver les changements de ce poste et les renvoyer sur la version Cloud actuelle ?", "Keep the changes of this workstation and send them again, on top of the current Cloud version?", "Manter as alterações deste posto e reenviá-las sobre a versão atual da Cloud?"],
  confirmUseRemote: [
    "Utiliser la version Cloud ? Les changements uniquement présents sur ce poste dans ce conflit ne seront pas envoyés.",
    "Use the Cloud version? Changes in this conflict that are only on this workstation will not be sent.",
    "Usar a versão da Cloud? As alterações deste conflito que só existem neste posto não serão enviadas.",
  ],
  resolved: ["Conflit résolu.", "Conflict resolved.", "Conflito resolvido."],
  subjects: {
    catalog: ["Catalogue produits", "Product catalogue", "Catálogo de produtos"],
    taxes: ["Taxes", "Taxes", "Impostos"],
    promotions: ["Promotions", "Promotions", "Promoções"],
    access: ["Utilisateurs et permissions", "Users and permissions", "Utilizadores e permissões"],
    settings: ["Paramètres du magasin", "Shop settings", "Definições da loja"],
    generic: ["Données synchronisées", "Synchronised data", "Dados sincronizados"],
  },
} as const satisfies TextTree;
