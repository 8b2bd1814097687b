// Changes what the cloud lets another device do. The edit names the set that its author saw, so that it can't undo
// another administrator's change.
import { z } from "zod";
import {
  areSameCapabilities,
  capabilityManagementVersion,
  editableCloudCapabilities,
  isRecognizedCapability,
} from "../../../shared/cloud/capabilities.ts";
import { stringValue } from "../../../shared/untrusted.ts";
import { forbidden } from "../../access/identity.ts";
import { can, requireAuth, type SessionContext } from "../../access/session/session.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { AppError } from "../../runtime/errors.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { writeCloudAuditLog } from "../../sync/log/cloud-audit.ts";
import { type CloudLink, cloudRequest } from "../../sync/transport/cloud-request.ts";
import { type CloudReply, capabilityListSchema } from "../../sync/transport/reply.ts";
import { cloudTimeSchema, refuseNoReply } from "../requests.ts";
import { type ActivatedDevices, cloudDeviceRequestContext, readActivatedDevices } from "./activated-devices.ts";
import { type ActivatedDevice, cloudIdSchema } from "./activated-devices-page.ts";

const editSchema = z.strictObject({
  /** The `id` of the device's record in the list, not its `deviceId`. */
  deviceId: z.string().regex(/^[\w-]{1,200}$/),
  capabilities: capabilityListSchema
    .pipe(z.array(z.enum(editableCloudCapabilities)))
    .refine((capabilities) => capabilities.includes("sync:read")),
  expectedCapabilities: capabilityListSchema,
  reason: z.string().trim().max(300).optional(),
});
type Edit = z.output<typeof editSchema>;

const confirmationSchema = z.strictObject({
  ok: z.literal(true),
  deviceId: cloudIdSchema,
  capabilities: capabilityListSchema,
  changed: z.boolean(),
  serverTime: cloudTimeSchema,
});
type Confirmation = Omit<z.output<typeof confirmationSchema>, "ok">;

const refusal = (kind: string, message: string) => new AppError(`CLOUD_DEVICE_CAPABILITIES_${kind}`, message);

export async function updateCloudDeviceCapabilities(
  token: string,
  input: z.input<typeof editSchema>,
): Promise<Confirmation> {
  const session = requireAuth(token, "cloud_api.manage");
  if (!can(session, "devices.manage")) {
    throw forbidden("La gestion des appareils est requise pour modifier leurs autorisations Cloud.");
  }
  const edit = editSchema.safeParse(input).data;
  if (!edit) throw refusal("INVALID", "La sélection des autorisations Cloud est invalide.");
  const context = await cloudDeviceRequestContext(session);
  const target = requireEditableTarget(await readActivatedDevices(context), edit);
  const confirmation = await sendEdit(context.link, edit);
  if (confirmation.changed) auditEdit(session, target, confirmation, edit.reason || null);
  return confirmation;
}

function requireEditableTarget(devices: ActivatedDevices, edit: Edit): ActivatedDevice {
  if (devices.capabilityManagementVersion !== capabilityManagementVersion) {
    throw refusal("UNAVAILABLE", "La gestion des autorisations nécessite la mise à jour du serveur Cloud.");
  }
  if (!devices.canManageCapabilities) {
    throw refusal("FORBIDDEN", "Ce poste ne possède pas les droits Cloud nécessaires pour gérer les autorisations.");
  }
  const target = devices.items.find(({ id }) => id === edit.deviceId);
  if (target?.status !== "ACTIVE") {
    throw refusal("TARGET_UNAVAILABLE", "Cet appareil activé n’est plus disponible dans ce magasin.");
  }
  if (target.isCurrentDevice) {
    throw refusal(
      "SELF_EDIT",
      "Les autorisations du poste administrateur courant doivent être gérées depuis un autre poste administrateur.",
    );
  }
  const held = target.capabilities;
  if (!held?.every(isRecognizedCapability)) {
    throw refusal(
      "UNSUPPORTED",
      "Cet appareil utilise des autorisations anciennes ou non reconnues. Leur modification automatique est indisponible.",
    );
  }
  if (!areSameCapabilities(held, edit.expectedCapabilities)) {
    throw refusal("CONFLICT", "Les autorisations ont changé depuis leur affichage. Actualisez avant de réessayer.");
  }
  const allowed = [...held, ...(devices.manageableCapabilities ?? [])];
  if (!edit.capabilities.every((capability) => allowed.includes(capability))) {
    throw refusal("FORBIDDEN", "Ce poste ne peut pas accorder une autorisation Cloud qu’il ne possède pas.");
  }
  return target;
}

async function sendEdit(link: CloudLink, { deviceId, reason, ...sets }: Edit): Promise<Confirmation> {
  const path = `/devices/${encodeURIComponent(deviceId)}/capabilities`;
  const body = reason ? { ...sets, reason } : sets;
  const reply = await withoutBlockingRestore(() => cloudRequest(link, path, { body, wholeOrNothing: true })).catch(
    refuseNoReply(
      "CLOUD_DEVICE_CAPABILITIES_UNCONFIRMED",
      "La confirmation Cloud n’a pas été reçue. Actualisez pour vérifier les autorisations avant de réessayer.",
    ),
  );
  if (!reply.isSuccess) throw cloudRefusal(reply);
  const confirmed = confirmationSchema.safeParse(reply.body).data;
  if (confirmed?.deviceId !== deviceId || !areSameCapabilities(confirmed.capabilities, sets.capabilities)) {
    throw refusal(
      "RESPONSE_INVALID",
      "La confirmation Cloud est invalide. Actualisez pour vérifier les autorisations réellement appliquées.",
    );
  }
  const { capabilities, changed, serverTime } = confirmed;
  return { deviceId, capabilities, changed, serverTime };
}

const conflictCodes = new Map<string | null, string>([
  ["device_capabilities_self_edit", "CLOUD_DEVICE_CAPABILITIES_SELF_EDIT"],
  ["device_capabilities_unsupported", "CLOUD_DEVICE_CAPABILITIES_UNSUPPORTED"],
  ["device_capabilities_unavailable", "CLOUD_DEVICE_CAPABILITIES_TARGET_UNAVAILABLE"],
  ["device_capabilities_scope_missing", "CLOUD_STORE_MAPPING_CONFLICT"],
]);

function cloudRefusal({ status, body }: CloudReply): AppError {
  switch (status) {
    case 401:
      return new AppError("CLOUD_API_TOKEN_INVALID", "Le Cloud a refusé l’authentification de ce poste.");
    case 403:
      return refusal("FORBIDDEN", "Le serveur Cloud refuse cette modification d’autorisations.");
    case 404:
      return refusal(
        "TARGET_UNAVAILABLE",
        "L’appareil ou la gestion de ses autorisations est indisponible. Actualisez et vérifiez la version du serveur.",
      );
    case 409:
      return new AppError(
        conflictCodes.get(stringValue(body?.status)) ?? "CLOUD_DEVICE_CAPABILITIES_CONFLICT",
        "La modification n’a pas été confirmée. Actualisez les autorisations avant de réessayer.",
      );
    default:
      return refusal("FAILED", "Le serveur n’a pas confirmé la modification. Actualisez avant de réessayer.");
  }
}

/** The cloud's change stands, so a failure to audit it must not be reported as a failure of the edit. */
function auditEdit(
  { storeId, userId }: SessionContext,
  target: ActivatedDevice,
  { capabilities, serverTime }: Confirmation,
  reason: string | null,
): void {
  try {
    writeCloudAuditLog({
      storeId,
      userId,
      action: "cloud_api.device_capabilities_updated",
      entityType: "CloudDevice",
      entityId: target.deviceId,
      before: { capabilities: target.capabilities },
      after: { capabilities },
      metadata: { cloudDeviceId: target.id, serverTime, reason },
    });
  } catch (error) {
    void technicalLogger.warn({
      category: "cloud-sync",
      event: "cloud_device.local_capability_audit_failed",
      message: "Cloud permission change confirmed; local audit could not be recorded.",
      error,
    });
  }
}
