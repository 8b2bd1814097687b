import type { TextTree } from "../text.ts";

export const audit = {
  loading: ["Chargement des audits...", "Chargement des audits...", "Chargement des audits..."],
  rows: ["lignes", "lignes", "lignes"],
  system: ["Système", "Système", "Système"],
  page: {
    eyebrow: ["Contrôle", "Contrôle", "Contrôle"],
  },
  actions: {
    exportCsv: ["audit.actions.exportCsv", "audit.actions.exportCsv", "audit.actions.exportCsv"],
    apply: ["audit.actions.apply", "audit.actions.apply", "audit.actions.apply"],
    loadMore: ["audit.actions.loadMore", "audit.actions.loadMore", "audit.actions.loadMore"],
  },
  filters: {
    from: ["Du", "Du", "Du"],
    to: ["Au", "Au", "Au"],
  },
  results: {
    denied: ["Refus", "Refus", "Refus"],
  },
  detail: {
    title: ["audit.detail.title", "audit.detail.title", "audit.detail.title"],
    reason: ["audit.detail.reason", "audit.detail.reason", "audit.detail.reason"],
    metadata: ["audit.detail.metadata", "audit.detail.metadata", "audit.detail.metadata"],
    before: ["audit.detail.before", "audit.detail.before", "audit.detail.before"],
    after: ["audit.detail.after", "audit.detail.after", "audit.detail.after"],
  },
} as const satisfies TextTree;
