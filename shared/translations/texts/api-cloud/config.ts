import type { TextTree } from "../../text.ts";

export const config = {
  title: ["Connexion au Cloud", "Connexion au Cloud", "Connexion au Cloud"],
  enable: ["Activer API Cloud", "Activer API Cloud", "Activer API Cloud"],
  enableDescription: ["Active la configuration cloud locale. Le POS reste utilisable même si l’API est indisponible.", "Active la configuration cloud locale. Le POS reste utilisable même si l’API est indisponible.", "Active la configuration cloud locale. Le POS reste utilisable même si l’API est indisponible."],
  apiUrl: ["URL API Cloud", "URL API Cloud", "URL API Cloud"],
  deviceCode: ["Code d’activation ou jeton d’amorçage", "Code d’activation ou jeton d’amorçage", "Code d’activation ou jeton d’amorçage"],
  deviceCodePlaceholder: ["Laisser vide pour conserver le token enregistré", "Laisser vide pour conserver le token enregistré", "Laisser vide pour conserver le token enregistré"],
  organizationId: ["Identifiant de l’organisation", "Identifiant de l’organisation", "Identifiant de l’organisation"],
  storeId: ["Identifiant du magasin", "Identifiant du magasin", "Identifiant du magasin"],
  deviceId: ["Identifiant du poste", "Identifiant du poste", "Identifiant du poste"],
  autoSync: ["Synchronisation intelligente", "Synchronisation intelligente", "Synchronisation intelligente"],
  autoSyncDescription: [
    "Synchronise après les changements locaux et vérifie périodiquement les nouvelles révisions Cloud. Le bouton manuel reste disponible.",
    "Synchronise après les changements locaux et vérifie périodiquement les nouvelles révisions Cloud. Le bouton manuel reste disponible.",
    "Synchronise après les changements locaux et vérifie périodiquement les nouvelles révisions Cloud. Le bouton manuel reste disponible.",
  ],
  interval: ["Contrôle de sécurité Cloud (minutes)", "Contrôle de sécurité Cloud (minutes)", "Contrôle de sécurité Cloud (minutes)"],
  connectionValid: ["Connexion validée", "Connexion validée", "Connexion validée"],
  connectionInvalid: ["Connexion non validée", "Connexion non validée", "Connexion non validée"],
  version: ["Version", "Version", "Version"],
  r2Configured: ["Cloudflare R2 configuré", "Cloudflare R2 configuré", "Cloudflare R2 configuré"],
  r2Missing: ["Cloudflare R2 non configuré", "Cloudflare R2 non configuré", "Cloudflare R2 non configuré"],
} as const satisfies TextTree;
