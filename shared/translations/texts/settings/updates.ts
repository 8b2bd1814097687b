/*
 * Supplies the wording of an update panel in three languages. Each text is a tuple in the fixed
 * order French, English, Portuguese, so a reader picks a language by position and a swapped pair
 * would show the wrong language without failing. Field labels, notices and the nested state names
 * are plain data, with nothing computed here.
 */
import type { TextTree } from "../../text.ts";

/**
 * The keys under state are upper-case codes, unlike the camelCase labels around them, so a status
 * value can serve directly as the key: DOWNLOADED gives "Téléchargée", "Downloaded" or
 * "Transferida". Renaming one breaks such a lookup. The Portuguese follows European usage, as in
 * "A transferir" for a download under way.
 */
export const updates = {
  title: ["Mises à jour Orvela POS", "Orvela POS updates", "Atualizações do Orvela POS"],
  description: [
    "Les nouvelles versions sont récupérées depuis Cloudflare R2. L’installation nécessite un redémarrage de l’application.",
    "New versions come from Cloudflare R2. Installing them needs a restart of the application.",
    "As novas versões são obtidas a partir do Cloudflare R2. A instalação exige reiniciar a aplicação.",
  ],
  installedVersion: ["Version installée", "Installed version", "Versão instalada"],
  status: ["Statut", "Status", "Estado"],
  availableVersion: ["Version disponible", "Available version", "Versão disponível"],
  updateServer: ["Serveur update", "Update server", "Servidor de atualizações"],
  lastCheck: ["Dernière vérification", "Last check", "Última verificação"],
  progress: ["Progression", "Progress", "Progresso"],
  unavailable: ["Mise à jour indisponible", "Update not available", "Atualização indisponível"],
  downloadedToast: ["Mise à jour téléchargée.", "Update downloaded.", "Atualização transferida."],
  state: {
    UNKNOWN: ["Inconnu", "Unknown", "Desconhecido"],
    IDLE: ["Prêt", "Ready", "Pronto"],
    CHECKING: ["Vérification", "Checking", "A verificar"],
    AVAILABLE: ["Disponible", "Available", "Disponível"],
    NOT_AVAILABLE: ["À jour", "Up to date", "Atualizado"],
    DOWNLOADING: ["Téléchargement", "Downloading", "A transferir"],
    DOWNLOADED: ["Téléchargée", "Downloaded", "Transferida"],
    ERROR: ["Erreur", "Error", "Erro"],
    DEV_UNAVAILABLE: ["Non disponible en dev", "Not available in dev", "Não disponível em dev"],
  },
} as const satisfies TextTree;
