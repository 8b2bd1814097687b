/*
 * Holds the wording of the Cloud connection settings: field labels, help, placeholders and the
 * results of a connection check. Each text lists French, English and Portuguese in that order, and
 * `translate` picks one by its position. The compiler checks that there are three strings, not
 * which language each is in, so swapped translations compile and show up in the wrong language.
 */
import type { TextTree } from "../../text.ts";

/**
 * `as const` keeps the exact wording in the type, and `satisfies` checks the shape without
 * widening it. The key types depend on this: they look for `{name}` in the French text to decide
 * whether a call must pass parameters. No text here has one; adding one makes the parameter
 * compulsory. Some texts promise behaviour, for example that an empty code field keeps the saved
 * token, so a change to that behaviour has to reach all three languages.
 */
export const config = {
  title: ["Connexion au Cloud", "Connection to the Cloud", "Ligação à Cloud"],
  enable: ["Activer API Cloud", "Turn on the Cloud API", "Ativar a API Cloud"],
  enableDescription: ["Active la configuration cloud locale. Le POS reste utilisable même si l’API est indisponible.", "Turns on the local Cloud setup. The POS keeps working even if the API cannot be reached.", "Ativa a configuração Cloud local. O Orvela POS continua a funcionar mesmo que a API esteja indisponível."],
  apiUrl: ["URL API Cloud", "Cloud API URL", "URL da API Cloud"],
  deviceCode: ["Code d’activation ou jeton d’amorçage", "Activation code or setup token", "Código de ativação ou chave inicial"],
  deviceCodeHelp: ["Un jeton d’amorçage demande aussi les identifiants de l’organisation et du magasin, ci-dessous.", "A setup token also needs the organisation and shop IDs below.", "Uma chave inicial também precisa dos identificadores da organização e da loja, abaixo."],
  deviceCodePlaceholder: ["Laisser vide pour conserver le token enregistré", "Leave empty to keep the saved token", "Deixe vazio para manter a chave guardada"],
  codeMissing: [
    "Le reste est enregistré, mais ce poste n’est pas connecté au Cloud. Saisissez un nouveau code d’activation.",
    "The rest is saved, but this workstation is not connected to the Cloud. Enter a new activation code.",
    "O resto está guardado, mas este posto não está ligado à Cloud. Introduza um novo código de ativação.",
  ],
  organizationId: ["Identifiant de l’organisation", "Organisation ID", "Identificador da organização"],
  storeId: ["Identifiant du magasin", "Shop ID", "Identificador da loja"],
  deviceId: ["Identifiant du poste", "Workstation ID", "Identificador do posto"],
  autoSync: ["Synchronisation intelligente", "Smart synchronisation", "Sincronização inteligente"],
  autoSyncDescription: [
    "Synchronise après les changements locaux et vérifie périodiquement les nouvelles révisions Cloud. Le bouton manuel reste disponible.",
    "Synchronises after local changes and regularly looks for new Cloud revisions. The manual button stays available.",
    "Sincroniza após as alterações locais e verifica periodicamente as novas revisões da Cloud. O botão manual continua disponível.",
  ],
  interval: ["Contrôle de sécurité Cloud (minutes)", "Cloud safety check (minutes)", "Verificação periódica da Cloud (minutos)"],
  connectionValid: ["Connexion validée", "Connection works", "Ligação validada"],
  addressAnswers: ["L’adresse répond. Enregistrez pour vérifier le code d’activation.", "The address answers. Save to check the activation code.", "O endereço responde. Guarde para verificar o código de ativação."],
  connectionInvalid: ["Connexion non validée", "Connection does not work", "Ligação não validada"],
  version: ["Version", "Version", "Versão"],
  r2Configured: ["Cloudflare R2 configuré", "Cloudflare R2 set up", "Cloudflare R2 configurado"],
  r2Missing: ["Cloudflare R2 non configuré", "Cloudflare R2 not set up", "Cloudflare R2 não configurado"],
} as const satisfies TextTree;
