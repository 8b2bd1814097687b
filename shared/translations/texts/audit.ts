import type { TextTree } from "../text.ts";

export const audit = {
  loading: ["Chargement des audits...", "Chargement des audits...", "Chargement des audits..."],
  rows: ["lignes", "lignes", "lignes"],
  system: ["Système", "Système", "Système"],
  page: {
    eyebrow: ["Contrôle", "Contrôle", "Contrôle"],
  },
  actions: {
    exportCsv: ["Exporter CSV", "Exporter CSV", "Exporter CSV"],
    apply: ["Appliquer", "Appliquer", "Appliquer"],
    loadMore: ["Charger plus", "Charger plus", "Charger plus"],
  },
  filters: {
    from: ["Du", "Du", "Du"],
    to: ["Au", "Au", "Au"],
  },
  results: {
    denied: ["Refus", "Refus", "Refus"],
  },
  detail: {
    title: ["Détail de l’audit", "Détail de l’audit", "Détail de l’audit"],
    reason: ["Raison", "Raison", "Raison"],
    metadata: ["Métadonnées", "Métadonnées", "Métadonnées"],
    before: ["Avant", "Avant", "Avant"],
    after: ["Après", "Après", "Après"],
  },
} as const satisfies TextTree;
