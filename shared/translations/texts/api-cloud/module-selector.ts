import type { TextTree } from "../../text.ts";

export const moduleSelector = {
  category: ["Catégorie", "Catégorie", "Catégorie"],
  all: ["Toutes les catégories", "Toutes les catégories", "Toutes les catégories"],
  summary: ["{enabled} / {total} modules activés", "{enabled} / {total} modules activés", "{enabled} / {total} modules activés"],
  groupSummary: ["{enabled} / {total} activés", "{enabled} / {total} activés", "{enabled} / {total} activés"],
  enabled: ["Activé", "Activé", "Activé"],
  disabled: ["Désactivé", "Désactivé", "Désactivé"],
  scopeNote: [
    "Le sens des échanges dépend des données et des droits du poste. Les modules nécessaires à vos choix sont activés automatiquement.",
    "Le sens des échanges dépend des données et des droits du poste. Les modules nécessaires à vos choix sont activés automatiquement.",
    "Le sens des échanges dépend des données et des droits du poste. Les modules nécessaires à vos choix sont activés automatiquement.",
  ],
} as const satisfies TextTree;
