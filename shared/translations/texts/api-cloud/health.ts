/*
 * Words the overall state of synchronisation as a headline, a piece of advice and a link to the
 * place where the user can act. The titles and advice groups use the same twelve state keys, so
 * one state key finds both the headline and the sentence under it. The open group has its own six
 * keys, named after destinations and not after states, so linking a state to a button is left to
 * the code that reads these texts. As elsewhere in this folder, each text is a French, English and
 * Portuguese triple.
 */
import type { TextTree } from "../../text.ts";

/**
 * A new state needs an entry under both titles and advice, since the satisfies check sees a text
 * tree and does not compare the two groups. Advice is written to follow its title and often refers
 * back to it by pronoun: the French notApplied advice starts with "Elles", meaning the "données"
 * of the title, and the Portuguese waiting advice uses "tratadas" to agree with "trocas". Changing
 * the noun in a title can therefore break the grammar of its advice. The failed advice also points
 * to the last error "below", so that error has to be displayed under it.
 */
export const health = {
  titles: {
    disabled: ["La synchronisation est désactivée", "Synchronisation is switched off", "A sincronização está desativada"],
    notConfigured: ["La connexion est incomplète", "The connection is incomplete", "A ligação está incompleta"],
    offline: ["Le Cloud est injoignable", "The Cloud cannot be reached", "Não é possível contactar a Cloud"],
    conflicts: ["Une décision est nécessaire", "A decision is needed", "É necessária uma decisão"],
    notSent: ["Des envois ont échoué", "Some changes could not be sent", "Alguns envios falharam"],
    notApplied: ["Des données reçues sont bloquées", "Some received data is blocked", "Há dados recebidos bloqueados"],
    failed: ["Le dernier échange a échoué", "The last exchange failed", "A última troca de dados falhou"],
    noModules: ["Aucune donnée n’est choisie", "No data is selected", "Não há dados selecionados"],
    waiting: ["Des échanges sont en attente", "Exchanges are waiting", "Há trocas de dados em espera"],
    neverSynced: ["Ce poste n’a pas encore été synchronisé", "This workstation has not synchronised yet", "Este posto ainda não foi sincronizado"],
    manual: ["La dernière synchronisation a réussi", "The last synchronisation succeeded", "A última sincronização foi concluída"],
    inSync: ["Tout est synchronisé", "Everything is in sync", "Está tudo sincronizado"],
  },
  advice: {
    disabled: ["Ce poste travaille seul. Activez la connexion pour partager ses données avec les autres postes.", "This workstation works alone. Switch the connection on to share its data with the other workstations.", "Este posto trabalha sozinho. Ative a ligação para partilhar os dados com os outros postos."],
    notConfigured: ["Saisissez l’adresse du Cloud et un code d’activation, puis enregistrez.", "Enter the Cloud’s address and an activation code, then save.", "Introduza o endereço da Cloud e um código de ativação e guarde."],
    offline: [
      "Vous pouvez continuer à vendre : tout est conservé sur ce poste. Vérifiez la connexion Internet, puis synchronisez.",
      "You can keep selling: everything is kept on this workstation. Check the Internet connection, then synchronise.",
      "Pode continuar a vender: tudo fica guardado neste posto. Verifique a ligação à Internet e sincronize.",
    ],
    conflicts: ["Les mêmes données ont été modifiées sur deux postes. Choisissez la version à conserver.", "The same data was changed on two workstations. Choose which version to keep.", "Os mesmos dados foram alterados em dois postos. Escolha a versão a manter."],
    notSent: ["Ils sont conservés sur ce poste. Leurs détails indiquent la cause et la suite à donner.", "They are kept on this workstation. Their details give the cause and what to do next.", "Ficam guardados neste posto. Os detalhes indicam a causa e o que fazer a seguir."],
    notApplied: ["Elles ne sont pas encore intégrées sur ce poste. Leurs détails indiquent la cause et la suite à donner.", "It is not applied on this workstation yet. Its details give the cause and what to do next.", "Ainda não foram integrados neste posto. Os detalhes indicam a causa e o que fazer a seguir."],
    failed: ["Lisez la dernière erreur ci-dessous, testez la connexion, puis synchronisez à nouveau.", "Read the last error below, test the connection, then synchronise again.", "Leia o último erro abaixo, teste a ligação e volte a sincronizar."],
    noModules: ["Choisissez les données que ce poste partage avec les autres.", "Choose the data that this workstation shares with the others.", "Escolha os dados que este posto partilha com os outros."],
    waiting: ["Ils seront traités à la prochaine synchronisation.", "The next synchronisation will handle them.", "Serão tratadas na próxima sincronização."],
    neverSynced: ["Lancez une première synchronisation.", "Start a first synchronisation.", "Inicie uma primeira sincronização."],
    manual: ["La synchronisation est manuelle : ce qui a changé depuis ne sera échangé qu’à la prochaine.", "Synchronisation is manual: what has changed since then waits for the next one.", "A sincronização é manual: o que mudou desde então aguarda a próxima."],
    inSync: ["Rien n’attend d’être envoyé ou intégré sur ce poste.", "Nothing is waiting to be sent or applied on this workstation.", "Não há nada por enviar ou integrar neste posto."],
  },
  open: {
    configuration: ["Configurer la connexion", "Set up the connection", "Configurar a ligação"],
    modules: ["Choisir les modules", "Choose modules", "Escolher os módulos"],
    outbox: ["Voir les envois", "View outgoing events", "Ver os envios"],
    inbox: ["Voir les réceptions", "View received events", "Ver as receções"],
    conflicts: ["Résoudre les conflits", "Resolve the conflicts", "Resolver os conflitos"],
    logs: ["Voir le journal", "View the log", "Ver o registo"],
  },
} as const satisfies TextTree;
