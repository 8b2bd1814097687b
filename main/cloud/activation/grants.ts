// The cloud knows a code through its grant: the code's digest, its user, and what the new workstation may do.
import type { CloudCapability } from "../../../shared/cloud/capabilities.ts";
import { hashValue, stringValue } from "../../../shared/untrusted.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { AppError } from "../../runtime/errors.ts";
import { ensureLocalSettings, hasCloudIdentity } from "../../sync/connection/settings.ts";
import { requireBoundStoreId } from "../../sync/identity/local-store.ts";
import { cloudRequest } from "../../sync/transport/cloud-request.ts";
import { type CloudReply, isRefused } from "../../sync/transport/reply.ts";
import { notConfigured, refuseNoReply, requireSignedLink } from "../requests.ts";

/**
 * The object goes to the cloud unchanged as the request body, so adding or renaming a field here
 * changes what is sent. `codeHash` is the value that a later revocation uses to point at the same
 * grant.
 */
interface ActivationGrant {
  codeHash: string;
  codePreview: string;
  targetDeviceExternalId: string;
  targetDeviceName: string;
  assignedUserExternalId: string;
  assignedRoleExternalId: string;
  expiresAt: Date | null;
  bootstrapSnapshotId: string;
  deviceCapabilities: CloudCapability[];
}

/**
 * Local conditions come first: the connection must be on and have an address, then a signed link
 * must be available. A missing reply and a refusal both end in the same error code, and only the
 * text tells them apart.
 */
export async function publishCloudActivationGrant(grant: ActivationGrant): Promise<void> {
  const settings = ensureLocalSettings();
  if (!settings.enabled || !settings.apiUrl) {
    throw notConfigured("L’API Cloud doit être configurée avant de générer un code d’activation.");
  }
  const link = await requireSignedLink(settings, "Ce poste administrateur doit être activé dans le Cloud.");
  const failed = "CLOUD_ACTIVATION_PUBLISH_FAILED";
  const reply = await cloudRequest(link, "/activation/grants", { body: grant }).catch(refuseNoReply(failed));
  // The cloud's own sentence wins. Without one the text carries the status, for example
  // "Publication refusée (HTTP 500)."
  if (isRefused(reply)) throw new AppError(failed, reply.message ?? `Publication refusée (HTTP ${reply.status}).`);
}

const revokeFailed = "CLOUD_ACTIVATION_REVOKE_FAILED";
const unconfirmed = "Le blocage du code n’est pas confirmé.";

/** Resolves only if the cloud confirms. It works with synchronisation switched off too. */
export async function revokeCloudActivationGrant(storedHash: string, localStoreId: string): Promise<void> {
  // The hash is checked before settings or network are touched, so an unusable stored value stops
  // here and sends nothing.
  const codeHash = hashValue(storedHash);
  if (!codeHash) throw new AppError(revokeFailed, "Le code à bloquer ne possède pas une identité valide.");
  const settings = ensureLocalSettings();
  // This asks for an identity and not for `enabled`, unlike publishing. That is what lets a code
  // be blocked while synchronisation is off.
  if (!hasCloudIdentity(settings)) {
    throw notConfigured("La connexion Cloud doit être configurée pour confirmer le blocage du code.");
  }
  const link = await requireSignedLink(settings, "Token du poste administrateur absent.");
  const refusals = {
    unbound: "Le rattachement du magasin Cloud doit être confirmé avant de bloquer ses codes.",
    ambiguous: "Le rattachement du magasin Cloud est ambigu. Le blocage du code n’a pas été demandé.",
  };
  // The store check must stay ahead of the request, because the ambiguous text tells the user that
  // the blocking was not asked for.
  requireBoundStoreId(settings.storeId, refusals, localStoreId);
  // Only the network call is wrapped, since the local checks are done by now. Its failure has a
  // code of its own: the request may have reached the cloud without an answer coming back, so the
  // text says unconfirmed and not refused.
  const reply = await withoutBlockingRestore(() =>
    cloudRequest(link, "/activation/grants/revoke", { body: { codeHash }, wholeOrNothing: true }),
  ).catch(
    refuseNoReply(
      "CLOUD_ACTIVATION_REVOKE_UNREACHABLE",
      `Le Cloud est injoignable ou la requête a expiré. ${unconfirmed}`,
    ),
  );
  // Success needs both status 200 and a body whose `ok` is exactly true. A 204, or a 200 with an
  // empty body, counts as a failure. The returned pair is spread into the code and message of the
  // error.
  if (reply.status !== 200 || reply.body?.ok !== true) throw new AppError(...revocationRefusal(reply));
}

/**
 * Called once success is ruled out, so each branch describes a block that did not get confirmed.
 * The pair keeps the argument order of `AppError`.
 */
function revocationRefusal({ status, body, message }: CloudReply): [code: string, message: string] {
  const reason = stringValue(body?.status);
  const itsUnconfirmed = "Son blocage n’est pas confirmé.";
  switch (status) {
    // A 200 gets here only when `ok` was not true, for example `{ ok: false }`.
    case 200:
      return [
        revokeFailed,
        "Le Cloud n’a pas confirmé le blocage du code. Réessayez avant de considérer ce code comme bloqué.",
      ];
    case 401:
      return ["CLOUD_API_TOKEN_INVALID", `Le Cloud ne reconnaît plus l’authentification de ce poste. ${unconfirmed}`];
    case 403:
      return [
        "CLOUD_ACTIVATION_REVOKE_FORBIDDEN",
        `Ce poste n’a pas le droit de bloquer les codes de ce magasin Cloud. ${unconfirmed}`,
      ];
    // Both meanings of 404 are told apart by the body's `status`. An unknown or absent reason
    // falls through to the plain "not found" answer.
    case 404:
      if (reason === "activation_grant_scope_conflict") {
        return [
          "CLOUD_ACTIVATION_GRANT_SCOPE_CONFLICT",
          `Ce code appartient à un autre magasin ou à une autre organisation Cloud. ${itsUnconfirmed}`,
        ];
      }
      return [
        "CLOUD_ACTIVATION_GRANT_NOT_FOUND",
        `Le code n’a pas été trouvé dans ce magasin Cloud. ${itsUnconfirmed}`,
      ];
    // The two known reasons are tried first, and any other 409 becomes the general conflict below.
    case 409:
      if (reason === "activation_store_scope_conflict") {
        return [
          "CLOUD_STORE_MAPPING_CONFLICT",
          `Le magasin Cloud n’appartient pas à cette organisation. ${unconfirmed}`,
        ];
      }
      // An older cloud gives only the sentence.
      if (reason === "activation_code_used" || message === "A consumed activation grant cannot be revoked.") {
        // This text leaves out "unconfirmed": the code is already spent, and what matters is that
        // the installation made with it keeps running.
        return [
          "ACTIVATION_CODE_USED",
          "Ce code a déjà été utilisé. Le blocage de ce code ne suspend pas l’installation déjà activée.",
        ];
      }
      return [
        "CLOUD_ACTIVATION_REVOKE_CONFLICT",
        `Le Cloud signale un conflit pendant le blocage du code. ${itsUnconfirmed}`,
      ];
    // Other statuses end here, even a success such as 201, because only a 200 can confirm.
    default:
      return [revokeFailed, `Le Cloud a refusé le blocage du code (HTTP ${status}). ${itsUnconfirmed}`];
  }
}
