/*
 * Labels the module picker: the category filter, the on and off states, and the counters of
 * enabled modules. Both counters use the placeholders {enabled} and {total}.
 */
import type { TextTree } from "../../text.ts";

/**
 * With enabled 3 and total 8, summary reads "3 / 8 modules on" and groupSummary "3 / 8 on".
 * scopeNote warns that modules needed by a choice are turned on too, which can explain a count
 * above what the user picked.
 */
export const moduleSelector = {
  category: ["Catégorie", "Category", "Categoria"],
  all: ["Toutes les catégories", "All categories", "Todas as categorias"],
  summary: ["{enabled} / {total} modules activés", "{enabled} / {total} modules on", "{enabled} / {total} módulos ativados"],
  groupSummary: ["{enabled} / {total} activés", "{enabled} / {total} on", "{enabled} / {total} ativados"],
  enabled: ["Activé", "On", "Ativado"],
  disabled: ["Désactivé", "Off", "Desativado"],
  scopeNote: [
    "Le sens des échanges dépend des données et des droits du poste. Les modules nécessaires à vos choix sont activés automatiquement.",
    "Whether data is sent, received or both depends on the data and on the rights of the workstation. Modules that your choices need are turned on automatically.",
    "O sentido das trocas de dados depende dos dados e dos direitos do posto. Os módulos de que as suas escolhas precisam são ativados automaticamente.",
  ],
} as const satisfies TextTree;
