// Blocks the activation of a device: each of its open codes is revoked in the cloud. A workstation that has already
// joined with one is not stopped, and the reply must never let the administrator believe so.
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { type CodeRow, effectiveActivationStatus, isUsed } from "../activation/code-rules.ts";
import { recordIdSchema, revokeCode } from "../activation/codes.ts";
import { refreshStatusesIfPossible } from "../activation/grant-statuses.ts";
import { getDeviceView, loadDevice, type StoreDeviceView } from "./registry.ts";

/** The refusals of a revocation that tell the administrator what to do. */
const activationBlockFailureCodes = [
  "CLOUD_ACTIVATION_GRANT_SCOPE_CONFLICT",
  "CLOUD_ACTIVATION_GRANT_NOT_FOUND",
  "CLOUD_ACTIVATION_REVOKE_FORBIDDEN",
  "CLOUD_ACTIVATION_REVOKE_UNREACHABLE",
  "CLOUD_ACTIVATION_REVOKE_CONFLICT",
  "CLOUD_ACTIVATION_REVOKE_FAILED",
  "CLOUD_API_NOT_CONFIGURED",
  "CLOUD_API_TOKEN_INVALID",
  "CLOUD_API_TOKEN_REQUIRED",
  "CLOUD_STORE_MAPPING_REQUIRED",
  "CLOUD_STORE_MAPPING_CONFLICT",
];

const codeUsed = (message: string) => new AppError("ACTIVATION_CODE_USED", message);
const nothingToBlock = (reason: string) =>
  new AppError("ACTIVATION_NO_AVAILABLE_CODE", `Aucun code ne peut encore être bloqué sur cette fiche. ${reason}`);

const statusOf = (code: CodeRow) => effectiveActivationStatus(code, now());
/** A revoked code is sent again: it may have been revoked on this workstation only. */
const isRevocable = (code: CodeRow) => ["ACTIVE", "REVOKED"].includes(statusOf(code));

export async function blockDeviceActivation(token: string, deviceId: string): Promise<StoreDeviceView> {
  const session = requireAuth(token, "activation_codes.manage");
  const { storeId } = session;
  const { id } = loadDevice(storeId, recordIdSchema.parse(deviceId), "Fiche d’activation introuvable.");
  const readCodes = () =>
    getDatabaseClient().many("ActivationCode", { storeId, deviceId: id }, { orderBy: { id: "asc" } });
  const open = requireRevocableCodes(readCodes());
  const wasOpen = (code: CodeRow) => open.some(({ id }) => id === code.id);

  await refreshStatusesIfPossible(open);
  const { confirmedCount, consumedIds, failures } = await revokeEach(session, readCodes().filter(isRevocable));

  const codes = readCodes();
  const isExplained = (code: CodeRow) => consumedIds.has(code.id) || failures.has(code.id);
  if (codes.some((code) => statusOf(code) === "ACTIVE" && !isExplained(code))) throw incomplete();
  if (failures.size > 0) throw commonFailure([...failures.values()], confirmedCount) ?? incomplete();
  if (consumedIds.size > 0 || codes.some((code) => wasOpen(code) && isUsed(code))) {
    throw codeUsed("Un code a déjà été utilisé. Sa révocation ne peut pas bloquer l’installation déjà activée.");
  }
  if (confirmedCount === 0) throw nothingToBlock("Les codes ont expiré pendant la vérification.");
  return getDeviceView(storeId, id);
}

function requireRevocableCodes(codes: readonly CodeRow[]): CodeRow[] {
  if (codes.some(isRevocable)) return codes.filter(isRevocable);
  if (!codes.some(isUsed)) throw nothingToBlock("Les codes ont expiré ou aucun code n’a été créé.");
  throw codeUsed(
    "Les codes de cette fiche ont déjà été utilisés. Leur blocage ne suspend pas les installations déjà activées.",
  );
}

/** Each revocation commits by itself, so a failure takes none of the others back. */
async function revokeEach(session: SessionContext, codes: readonly CodeRow[]) {
  const outcome = { confirmedCount: 0, consumedIds: new Set<string>(), failures: new Map<string, unknown>() };
  for (const code of codes) {
    try {
      await revokeCode(session, code.id);
      outcome.confirmedCount++;
    } catch (error) {
      if (error instanceof AppError && error.code === "ACTIVATION_CODE_USED") {
        outcome.consumedIds.add(code.id);
        await refreshStatusesIfPossible([code]);
      } else outcome.failures.set(code.id, error);
    }
  }
  return outcome;
}

/** Null unless all revocations failed for the same known reason. */
function commonFailure([first, ...others]: unknown[], confirmedCount: number): AppError | null {
  if (!(first instanceof AppError) || !activationBlockFailureCodes.includes(first.code)) return null;
  if (!others.every((other) => other instanceof AppError && other.code === first.code)) return null;
  const standing =
    confirmedCount > 0
      ? "Les blocages déjà confirmés dans le Cloud restent acquis ; le blocage de tous les codes n’est pas confirmé."
      : "Aucun blocage Cloud n’a été confirmé par cette tentative.";
  return new AppError(first.code, `${first.message} ${standing}`);
}

const incomplete = () =>
  new AppError(
    "ACTIVATION_BLOCK_INCOMPLETE",
    "Le blocage de tous les codes n’a pas été confirmé. Seuls les blocages déjà confirmés dans le Cloud restent acquis. Rafraîchissez puis réessayez.",
  );
