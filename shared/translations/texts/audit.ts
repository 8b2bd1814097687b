/*
 * Words the audit screen: the list and its date filter, the CSV export, and the detail of one
 * entry with its values before and after.
 */
import type { TextTree } from "../text.ts";

/**
 * The from and to labels form a pair around two dates, "Du" and "Au" in French, so they should be
 * reworded together. rows is in lower case to follow a number, as in "20 rows".
 */
export const audit = {
  loading: ["Chargement des audits...", "Loading audit entries...", "A carregar os registos..."],
  rows: ["lignes", "rows", "linhas"],
  system: ["Système", "System", "Sistema"],
  page: {
    eyebrow: ["Contrôle", "Control", "Controlo"],
  },
  actions: {
    exportCsv: ["Exporter CSV", "Export CSV", "Exportar CSV"],
    apply: ["Appliquer", "Apply", "Aplicar"],
    loadMore: ["Charger plus", "Load more", "Carregar mais"],
  },
  filters: {
    from: ["Du", "From", "De"],
    to: ["Au", "To", "Até"],
  },
  results: {
    denied: ["Refus", "Denied", "Recusado"],
  },
  detail: {
    title: ["Détail de l’audit", "Audit entry", "Detalhes do registo"],
    reason: ["Raison", "Reason", "Motivo"],
    metadata: ["Métadonnées", "Metadata", "Metadados"],
    before: ["Avant", "Before", "Antes"],
    after: ["Après", "After", "Depois"],
  },
} as const satisfies TextTree;
