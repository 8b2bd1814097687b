// Asks the cloud what became of codes. They are updated from a complete and checked answer, or not at all.
import { z } from "zod";
import { hashValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { AppError } from "../../runtime/errors.ts";
import { type EnrolledSettings, ensureLocalSettings, hasCloudIdentity } from "../../sync/connection/settings.ts";
import { boundStoreId, requireBoundStoreId } from "../../sync/identity/local-store.ts";
import { type CloudLink, cloudRequest, storedLink } from "../../sync/transport/cloud-request.ts";
import { cloudTimeSchema, notConfigured, refuseNoReply } from "../requests.ts";
import { type CodeRow, isRevoked, isUsed } from "./code-rules.ts";

/**
 * Limits both the hashes of a request and the items accepted in its reply: 1,201 codes take three
 * requests.
 */
const hashesPerRequest = 500;

const reportedTime = cloudTimeSchema.transform((text) => new Date(text)).nullable();
/**
 * An unknown key makes the whole reply invalid. Hashes are put in lower case so that they can be
 * matched with those that were asked.
 */
const grantStatusSchema = z.strictObject({
  codeHash: z.hash("sha256").transform((hash) => hash.toLowerCase()),
  usedAt: reportedTime,
  revokedAt: reportedTime,
  expiresAt: reportedTime,
});
type GrantStatus = z.output<typeof grantStatusSchema>;
const statusReplySchema = z.strictObject({
  ok: z.literal(true),
  items: z.array(grantStatusSchema).max(hashesPerRequest),
});

const failedCode = "CLOUD_ACTIVATION_STATUS_FAILED";
const nothingUpdated = "Aucun code local n’a été actualisé.";
/**
 * The ending added to each message holds because every check comes before the first write.
 */
const failed = (reason: string) => new AppError(failedCode, `${reason} ${nothingUpdated}`);
const mappingConflict = (reason: string) => new AppError("CLOUD_STORE_MAPPING_CONFLICT", `${reason} ${nothingUpdated}`);

/** Lists and blockings go on with what this workstation knows when the cloud gives no usable answer. */
export const refreshStatusesIfPossible = (codes: readonly CodeRow[]): Promise<string[]> =>
  refreshCloudActivationStatuses(codes).catch(() => []);

/** Returns the ids of the codes whose revocation the cloud confirms. */
async function refreshCloudActivationStatuses(codes: readonly CodeRow[]): Promise<string[]> {
  const settings = ensureLocalSettings();
  // A till without codes to check or without a usable cloud link has nothing to ask, which is no
  // error.
  if (codes.length === 0 || !settings.enabled || !settings.apiUrl || !settings.encryptedDeviceToken) return [];
  if (!hasCloudIdentity(settings)) {
    throw notConfigured("La connexion Cloud est incomplète pour vérifier les codes d’activation.");
  }
  const link = await storedLink(settings);
  const storeId = requireBoundStoreId(settings.storeId, {
    unbound: "Le rattachement du magasin Cloud doit être confirmé avant de vérifier ses codes.",
    ambiguous: `Le rattachement du magasin Cloud est ambigu. ${nothingUpdated}`,
  });
  // A digest that cannot be read becomes the empty key, and two codes with the same digest share
  // one entry. Three codes with a repeated digest thus give a map of two, and the refusal below
  // follows, since a reply could not be matched to a single code.
  const byHash = new Map(codes.map((code) => [hashValue(code.codeHash) ?? "", code]));
  if (byHash.has("") || byHash.size < codes.length)
    throw failed("Les identités des codes à vérifier sont incohérentes.");
  if (codes.some((code) => code.storeId !== storeId)) {
    throw mappingConflict("Les codes à vérifier ne correspondent pas au magasin Cloud de ce poste.");
  }

  // The wait stays outside the transaction and does not hold up a restore, so the connection and
  // the rows may have changed by the time the reply is there. Both are read again below.
  const statuses = await withoutBlockingRestore(() => fetchStatuses(link, [...byHash.keys()]));
  return transaction(() => {
    assertSameConnection(settings, storeId);
    // An unconfirmed code gives an empty array, which `flatMap` drops, so only the ids of
    // confirmed revocations remain.
    return statuses.flatMap((status) => {
      const asked = byHash.get(status.codeHash);
      return asked && storeStatus(asked, status) ? asked.id : [];
    });
  });
}

/**
 * Nothing is stored here. All requests have to succeed before the statuses are returned, so a
 * failure in the third one also discards the first two.
 */
async function fetchStatuses(link: CloudLink, hashes: readonly string[]): Promise<GrantStatus[]> {
  const statuses: GrantStatus[] = [];
  for (let start = 0; start < hashes.length; start += hashesPerRequest) {
    const codeHashes = hashes.slice(start, start + hashesPerRequest);
    const request = { body: { codeHashes }, replySize: "bulk", wholeOrNothing: true } as const;
    const reply = await cloudRequest(link, "/activation/grants/status", request).catch(refuseNoReply(failedCode));
    if (!reply.isSuccess) throw failed(`La vérification des codes a été refusée par le Cloud (HTTP ${reply.status}).`);
    const items = statusReplySchema.safeParse(reply.body).data?.items;
    if (!items) throw failed("La réponse Cloud des codes d’activation est invalide.");
    const unanswered = new Set(codeHashes);
    // `delete` returns false for a hash that was not asked, and also for one that an earlier item
    // has already removed, so one test catches both.
    if (!items.every(({ codeHash }) => unanswered.delete(codeHash))) {
      throw failed("La réponse Cloud contient des codes inattendus ou répétés.");
    }
    statuses.push(...items);
  }
  return statuses;
}

function assertSameConnection(asked: EnrolledSettings, storeId: string): void {
  const settings = ensureLocalSettings();
  // These columns say which cloud, store and device the answer is about. Other settings may change
  // during the wait without making it worthless.
  const columns = ["apiUrl", "organizationId", "storeId", "deviceId"] as const;
  if (columns.every((column) => settings[column] === asked[column]) && boundStoreId(asked.storeId) === storeId) return;
  throw mappingConflict("Le rattachement Cloud a changé pendant la vérification.");
}

/** Returns whether the status confirms a revocation. */
function storeStatus({ id, codeHash, storeId }: CodeRow, status: GrantStatus): boolean {
  const db = getDatabaseClient();
  // The row passed in dates from before the request. One that was deleted since then, for example
  // by a withdrawal, is skipped.
  const code = db.one("ActivationCode", { id, codeHash, storeId });
  if (!code) return false;
  // The expiry of the cloud only fills a gap and never replaces one that is stored.
  const changes = { ...stateAfter(code, status), expiresAt: code.expiresAt ?? status.expiresAt };
  // A listing that learns nothing must not make the code look changed.
  if (JSON.stringify({ ...code, ...changes }) !== JSON.stringify(code)) db.update("ActivationCode", { id }, changes);
  // `code` is the row as it was before the update, so a use known to either side rules out a
  // confirmed revocation.
  return status.revokedAt !== null && status.usedAt === null && !isUsed(code);
}

/** A use wins over a revocation, and a time that is already stored stays. */
function stateAfter(code: CodeRow, { usedAt, revokedAt }: GrantStatus): Partial<CodeRow> {
  const syncStatus = "SYNCED";
  // The use is tested first: a reply with both times gives USED, and the revocation time is not
  // stored.
  if (usedAt) return { status: "USED", usedAt: code.usedAt ?? usedAt, syncStatus };
  if (isUsed(code)) return {};
  if (revokedAt) return { status: "REVOKED", revokedAt: code.revokedAt ?? revokedAt, syncStatus };
  // The cloud reports neither a use nor a revocation here. A code that was revoked only on this
  // till is left as it is and not marked SYNCED, because the cloud has not confirmed it.
  return isRevoked(code) ? {} : { syncStatus };
}
