import type { TextTree } from "../../text.ts";

export const conflicts = {
  title: ["Conflits à résoudre", "Conflits à résoudre", "Conflits à résoudre"],
  none: ["Aucun conflit ouvert", "Aucun conflit ouvert", "Aucun conflit ouvert"],
  noneDescription: ["Aucune modification concurrente ne nécessite une décision.", "Aucune modification concurrente ne nécessite une décision.", "Aucune modification concurrente ne nécessite une décision."],
  explanation: ["Ce qui s’est passé", "Ce qui s’est passé", "Ce qui s’est passé"],
  versions: ["Versions", "Versions", "Versions"],
  versionConflict: [
    "Un autre appareil a modifié ces données pendant que ce poste préparait ses changements. Votre version {localVersion} ne peut pas remplacer automatiquement la version Cloud {cloudVersion}.",
    "Un autre appareil a modifié ces données pendant que ce poste préparait ses changements. Votre version {localVersion} ne peut pas remplacer automatiquement la version Cloud {cloudVersion}.",
    "Un autre appareil a modifié ces données pendant que ce poste préparait ses changements. Votre version {localVersion} ne peut pas remplacer automatiquement la version Cloud {cloudVersion}.",
  ],
  idempotencyConflict: [
    "Le Cloud possède déjà une opération différente avec la même identité. La modification locale ne peut pas être renvoyée automatiquement.",
    "Le Cloud possède déjà une opération différente avec la même identité. La modification locale ne peut pas être renvoyée automatiquement.",
    "Le Cloud possède déjà une opération différente avec la même identité. La modification locale ne peut pas être renvoyée automatiquement.",
  ],
  sameBusinessData: [
    "Les données métier sont identiques. Seules les métadonnées techniques de synchronisation diffèrent.",
    "Les données métier sont identiques. Seules les métadonnées techniques de synchronisation diffèrent.",
    "Les données métier sont identiques. Seules les métadonnées techniques de synchronisation diffèrent.",
  ],
  localOnly: ["Présent uniquement sur ce poste ({count}) : {items}.", "Présent uniquement sur ce poste ({count}) : {items}.", "Présent uniquement sur ce poste ({count}) : {items}."],
  remoteOnly: ["Présent uniquement dans le Cloud ({count}) : {items}.", "Présent uniquement dans le Cloud ({count}) : {items}.", "Présent uniquement dans le Cloud ({count}) : {items}."],
  changed: ["Modifié différemment sur les deux appareils ({count}) : {items}.", "Modifié différemment sur les deux appareils ({count}) : {items}.", "Modifié différemment sur les deux appareils ({count}) : {items}."],
  moreDifferences: ["{count} autre(s) différence(s) ne sont pas affichée(s).", "{count} autre(s) différence(s) ne sont pas affichée(s).", "{count} autre(s) différence(s) ne sont pas affichée(s)."],
  comparisonUnavailable: [
    "Le détail des différences n’est pas encore disponible localement. Les versions en concurrence sont affichées ci-dessus.",
    "Le détail des différences n’est pas encore disponible localement. Les versions en concurrence sont affichées ci-dessus.",
    "Le détail des différences n’est pas encore disponible localement. Les versions en concurrence sont affichées ci-dessus.",
  ],
  unnamedItem: ["Élément sans nom", "Élément sans nom", "Élément sans nom"],
  decisionHelp: [
    "Conserver local renvoie les changements de ce poste sur la version Cloud actuelle. Utiliser Cloud abandonne l’événement local concerné.",
    "Conserver local renvoie les changements de ce poste sur la version Cloud actuelle. Utiliser Cloud abandonne l’événement local concerné.",
    "Conserver local renvoie les changements de ce poste sur la version Cloud actuelle. Utiliser Cloud abandonne l’événement local concerné.",
  ],
  keepLocal: ["Conserver local", "Conserver local", "Conserver local"],
  useRemote: ["Utiliser Cloud", "Utiliser Cloud", "Utiliser Cloud"],
  confirmKeepLocal: ["Conserver les changements de ce poste et les renvoyer sur la version Cloud actuelle ?", "Conserver les changements de ce poste et les renvoyer sur la version Cloud actuelle ?", "Conserver les changements de ce poste et les renvoyer sur la version Cloud actuelle ?"],
  confirmUseRemote: [
    "Utiliser la version Cloud ? Les changements uniquement présents sur ce poste dans ce conflit ne seront pas envoyés.",
    "Utiliser la version Cloud ? Les changements uniquement présents sur ce poste dans ce conflit ne seront pas envoyés.",
    "Utiliser la version Cloud ? Les changements uniquement présents sur ce poste dans ce conflit ne seront pas envoyés.",
  ],
  resolved: ["Conflit résolu.", "Conflit résolu.", "Conflit résolu."],
  subjects: {
    catalog: ["Catalogue produits", "Catalogue produits", "Catalogue produits"],
    taxes: ["Taxes", "Taxes", "Taxes"],
    promotions: ["Promotions", "Promotions", "Promotions"],
    access: ["Utilisateurs et permissions", "Utilisateurs et permissions", "Utilisateurs et permissions"],
    settings: ["Paramètres du magasin", "Paramètres du magasin", "Paramètres du magasin"],
    generic: ["Données synchronisées", "Données synchronisées", "Données synchronisées"],
  },
} as const satisfies TextTree;
