// The cloud's list of the store's devices. It is read anew every time, and given whole or not at all.
import { capabilityManagementVersion } from "../../../shared/cloud/capabilities.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { withoutBlockingRestore } from "../../runtime/dispatcher.ts";
import { AppError } from "../../runtime/errors.ts";
import { type EnrolledSettings, ensureLocalSettings, hasCloudIdentity } from "../../sync/connection/settings.ts";
import { requireBoundStoreId } from "../../sync/identity/local-store.ts";
import { type CloudLink, cloudRequest } from "../../sync/transport/cloud-request.ts";
import { deviceListPermissions, requireAnyAuth } from "../permissions.ts";
import { notConfigured, refuseNoReply, requireSignedLink } from "../requests.ts";
import {
  type ActivatedDevice,
  type ActivatedDevicesPage,
  activatedDevicesPageSchema,
} from "./activated-devices-page.ts";

const maxPages = 50;

/** What this workstation may do with the capabilities of others. An older cloud says nothing of it. */
type Management = Pick<
  ActivatedDevicesPage,
  "capabilityManagementVersion" | "canManageCapabilities" | "manageableCapabilities"
>;
export interface ActivatedDevices extends Management {
  serverTime: string;
  items: ActivatedDevice[];
}

export interface DeviceRequestContext {
  settings: EnrolledSettings;
  link: CloudLink;
}

export async function listActivatedDevices(token: string): Promise<ActivatedDevices> {
  return readActivatedDevices(await cloudDeviceRequestContext(requireAnyAuth(token, deviceListPermissions)));
}

/** Synchronisation need not be switched on. */
export async function cloudDeviceRequestContext(session: SessionContext): Promise<DeviceRequestContext> {
  const settings = ensureLocalSettings();
  const purpose = "dans le Cloud pour consulter les appareils du magasin.";
  if (!hasCloudIdentity(settings)) throw notConfigured(`Activez ce poste ${purpose}`);
  const { apiUrl, headers } = await requireSignedLink(settings, `Ce poste doit être activé ${purpose}`);
  const refusals = {
    unbound: "Le rattachement du magasin Cloud doit être confirmé avant de consulter ses appareils.",
    ambiguous: "Les appareils Cloud ne correspondent pas au magasin de cette session.",
  };
  requireBoundStoreId(settings.storeId, refusals, session.storeId);
  const version = { "X-OrvelaPOS-Device-Permissions-Version": String(capabilityManagementVersion) };
  return { settings, link: { apiUrl, headers: { ...headers, ...version } } };
}

const invalid = (message: string) => new AppError("CLOUD_DEVICES_RESPONSE_INVALID", message);

export async function readActivatedDevices(context: DeviceRequestContext): Promise<ActivatedDevices> {
  const pages: ActivatedDevicesPage[] = [];
  while (pages.length < maxPages) {
    const page = await withoutBlockingRestore(() => fetchPage(context, pages.at(-1)?.nextCursor));
    const first = pages[0] ?? page;
    assertSameManagement(page, first);
    const { nextCursor } = page;
    if (nextCursor && (page.items.length === 0 || pages.some((earlier) => earlier.nextCursor === nextCursor))) {
      throw invalid("La pagination Cloud des appareils est incohérente. Réessayez la consultation.");
    }
    pages.push(page);
    const items = pages.flatMap(({ items }) => items);
    assertIdentities(items, context.settings.deviceId);
    if (nextCursor) continue;
    return { serverTime: first.serverTime, items, ...(first.capabilityManagementVersion ? managementOf(first) : {}) };
  }
  throw new AppError(
    "CLOUD_DEVICES_LIST_LIMIT",
    "La liste des appareils dépasse la limite de consultation. Aucun résultat incomplet n’a été affiché.",
  );
}

const requestFailed = "CLOUD_DEVICES_REQUEST_FAILED";
const refusals: Record<number, [code: string, message: string]> = {
  401: ["CLOUD_API_TOKEN_INVALID", "L’authentification Cloud de ce poste a été refusée."],
  403: [
    "CLOUD_DEVICES_FORBIDDEN",
    "Ce poste ne dispose pas des droits Cloud nécessaires pour consulter les appareils du magasin.",
  ],
  404: [
    "CLOUD_DEVICES_UNAVAILABLE",
    "Ce serveur ne propose pas encore la liste des appareils activés. Mettez à jour le serveur Cloud.",
  ],
};

async function fetchPage(
  { settings, link }: DeviceRequestContext,
  cursor?: string | null,
): Promise<ActivatedDevicesPage> {
  const request = { query: { cursor }, replySize: "bulk", wholeOrNothing: true } as const;
  const reply = await cloudRequest(link, "/devices", request).catch(refuseNoReply(requestFailed));
  if (!reply.isSuccess) {
    const unavailable = "La liste des appareils activés est momentanément indisponible. Réessayez dans un instant.";
    const [code, message] = refusals[reply.status] ?? [requestFailed, unavailable];
    throw new AppError(code, message);
  }
  const page = activatedDevicesPageSchema.safeParse(reply.body).data;
  if (page?.organizationId === settings.organizationId && page.storeId === settings.storeId) return page;
  throw invalid("La réponse Cloud des appareils est invalide ou ne correspond pas à ce magasin.");
}

const managementOf = (page: ActivatedDevicesPage): Management => ({
  capabilityManagementVersion: page.capabilityManagementVersion,
  canManageCapabilities: page.canManageCapabilities,
  manageableCapabilities: page.manageableCapabilities?.toSorted(),
});

function assertSameManagement(page: ActivatedDevicesPage, first: ActivatedDevicesPage): void {
  const promised = [
    page.canManageCapabilities,
    page.manageableCapabilities,
    ...page.items.flatMap(({ capabilities, capabilityChanges }) => [capabilities, capabilityChanges]),
  ];
  const isKnownVersion = page.capabilityManagementVersion === 1 || page.capabilityManagementVersion === 2;
  const isIncomplete = isKnownVersion && promised.includes(undefined);
  if (!isIncomplete && JSON.stringify(managementOf(page)) === JSON.stringify(managementOf(first))) return;
  throw invalid(
    "Les autorisations Cloud des appareils sont incomplètes ou ont changé pendant la consultation. Actualisez.",
  );
}

function assertIdentities(items: readonly ActivatedDevice[], ownDeviceId: string): void {
  const isUnique = (field: "id" | "deviceId") => new Set(items.map((item) => item[field])).size === items.length;
  const knowsThisDevice = items.every((item) => item.isCurrentDevice === (item.deviceId === ownDeviceId));
  if (isUnique("id") && isUnique("deviceId") && knowsThisDevice) return;
  throw invalid("La liste Cloud contient des identités d’appareils incohérentes. Réessayez la consultation.");
}
