import type { TextTree } from "../../text.ts";

export const updates = {
  title: ["Mises à jour Orvela POS", "Mises à jour Orvela POS", "Mises à jour Orvela POS"],
  description: [
    "Les nouvelles versions sont récupérées depuis Cloudflare R2. L’installation nécessite un redémarrage de l’application.",
    "Les nouvelles versions sont récupérées depuis Cloudflare R2. L’installation nécessite un redémarrage de l’application.",
    "Les nouvelles versions sont récupérées depuis Cloudflare R2. L’installation nécessite un redémarrage de l’application.",
  ],
  installedVersion: ["Version installée", "Version installée", "Version installée"],
  status: ["Statut", "Statut", "Statut"],
  availableVersion: ["Version disponible", "Version disponible", "Version disponible"],
  updateServer: ["Serveur update", "Serveur update", "Serveur update"],
  lastCheck: ["Dernière vérification", "Dernière vérification", "Dernière vérification"],
  progress: ["Progression", "Progression", "Progression"],
  unavailable: ["Mise à jour indisponible", "Mise à jour indisponible", "Mise à jour indisponible"],
  downloadedToast: ["Mise à jour téléchargée.", "Mise à jour téléchargée.", "Mise à jour téléchargée."],
  state: {
    UNKNOWN: ["Inconnu", "Inconnu", "Inconnu"],
    IDLE: ["Prêt", "Prêt", "Prêt"],
    CHECKING: ["Vérification", "Vérification", "Vérification"],
    AVAILABLE: ["Disponible", "Disponible", "Disponible"],
    NOT_AVAILABLE: ["À jour", "À jour", "À jour"],
    DOWNLOADING: ["Téléchargement", "Téléchargement", "Téléchargement"],
    DOWNLOADED: ["Téléchargée", "Téléchargée", "Téléchargée"],
    ERROR: ["Erreur", "Erreur", "Erreur"],
    DEV_UNAVAILABLE: ["Non disponible en dev", "Non disponible en dev", "Non disponible en dev"],
  },
} as const satisfies TextTree;
