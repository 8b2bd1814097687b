// Failure texts that are stored with a queued event or with the connection, and recognised later, word for word.

/** By these the console tells a cloud that does not answer from one that refuses. */
export const noReplyMessages = {
  unreachable: "Connexion API Cloud impossible. Vérifiez l’URL, le réseau ou le pare-feu.",
  timedOut: "Connexion API Cloud expirée. Vérifiez la latence réseau ou le serveur.",
  runTimedOut: "Synchronisation API Cloud expirée. Les événements restent dans la file locale.",
};

export const moduleDisabledMessage = "Module désactivé sur ce poste.";

/** A person can have decided against these changes, so the console does not promise that a later event has them. */
export const decidedMessages = {
  merged:
    "Modification réunie avec celle d’un autre poste ; là où elles diffèrent, le choix fait dans Conflits décide.",
  dropped: "Événement local remplacé volontairement par la version Cloud.",
};

/** Another workstation had already done the same, so no later event follows. */
export const alikeMessages = {
  act: "Modification identique à celle d’un autre poste.",
  cancellation:
    "Annulation identique à celle confirmée par le Cloud ; les deux intentions sont conservées dans l’audit.",
  image: "Image identique à celle confirmée par le Cloud.",
  sale: "Vente identique à celle confirmée par le Cloud.",
};

/** The cloud refused an event because this device lacks the capability. */
export const capabilityRequiredMessage = (capability: string): string => `Device capability required: ${capability}.`;

export const missingDependencyMessage = (entityType: string, cloudId: string): string =>
  `Dépendance ${entityType} non encore synchronisée: ${cloudId}.`;

export function parseMissingDependency(message: string): { entityType: string; cloudId: string } | null {
  const [, entityType, cloudId] = /^Dépendance ([A-Za-z]+) non encore synchronisée: ([^\r\n]+)\.$/.exec(message) ?? [];
  return entityType && cloudId ? { entityType, cloudId } : null;
}

/** Nobody can keep these to himself: they wait for their right in the queue, and come as soon as they can. */
const operations = ["CashSession", "PurchaseOrder", "ReturnItem", "Sale", "SaleItem", "SaleReturn"];
const awaitedRecord = {
  Register:
    "Il manque une caisse créée sur un autre poste. Vérifiez dans Accès & sécurité › Appareils connectés que cet autre poste peut « Envoyer la configuration ».",
  User: "Il manque un utilisateur créé sur un autre poste. Si les deux postes ont chacun un compte du même identifiant, comme « admin », changez l’un des deux. Sinon, vérifiez dans Accès & sécurité › Appareils connectés que cet autre poste peut « Envoyer les utilisateurs ».",
  other:
    "Il manque un produit ou un client créé sur un autre poste. Vérifiez dans Accès & sécurité › Appareils connectés que cet autre poste peut « Envoyer les données de gestion ».",
};

/** What to tell about an event that waits for a record which its till may not send. Null for any other. */
export function awaitedRecordMessage(lastError: string): string | null {
  const { entityType } = parseMissingDependency(lastError) ?? {};
  if (!entityType || operations.includes(entityType)) return null;
  return awaitedRecord[entityType === "Register" || entityType === "User" ? entityType : "other"];
}

interface VersionGap {
  expected: bigint;
  aggregateType: string;
  aggregateId: string;
  received: bigint;
}

export const versionGapMessage = ({ expected, aggregateType, aggregateId, received }: VersionGap): string =>
  `Version ${expected} attendue avant ${aggregateType}/${aggregateId}, reçue ${received}.`;

export function parseVersionGap(message: string): VersionGap | null {
  const [, expected, aggregateType, aggregateId, received] =
    /^Version ([1-9]\d*) attendue avant ([A-Za-z]+)\/([^\r\n]+), reçue ([1-9]\d*)\.$/.exec(message) ?? [];
  if (!expected || !aggregateType || !aggregateId || !received) return null;
  return { expected: BigInt(expected), aggregateType, aggregateId, received: BigInt(received) };
}

/** Opens the refusal of a received product whose kind differs from the stored one. */
export const productKindImmutableMessage = "Le type d’un produit ou service existant ne peut pas être modifié.";
