// One page of the cloud's list of devices. A member that is not listed here refuses the page.
import { z } from "zod";
import { capabilityListSchema } from "../../sync/transport/reply.ts";
import { cloudTimeSchema } from "../requests.ts";

export const cloudIdSchema = z.string().min(1).max(200);

const optionalTime = cloudTimeSchema.nullable();

const capabilityChangeSchema = z.strictObject({
  id: cloudIdSchema,
  actorDeviceId: cloudIdSchema,
  createdAt: cloudTimeSchema,
  beforeCapabilities: capabilityListSchema,
  afterCapabilities: capabilityListSchema,
  reason: z.string().max(300).nullable(),
});

const activatedDeviceSchema = z.strictObject({
  /** Names the record in an edit. */
  id: cloudIdSchema,
  /** What that workstation stores as its own id. */
  deviceId: cloudIdSchema,
  name: z.string().max(200).nullable(),
  status: z.enum(["ACTIVE", "REVOKED", "REGISTERED"]),
  createdAt: cloudTimeSchema,
  lastSeenAt: optionalTime,
  clientVersion: z.string().max(200).nullable(),
  activatedAt: optionalTime,
  activationMethod: z.enum(["ACTIVATION_CODE", "REGISTRATION", "LEGACY_SYNC"]),
  assignedUserId: cloudIdSchema.nullable(),
  assignedRoleId: cloudIdSchema.nullable(),
  lastPushAt: optionalTime,
  lastAcknowledgedAt: optionalTime,
  lastSyncAt: optionalTime,
  appliedRevision: z
    .string()
    .regex(/^\d{1,100}$/)
    .nullable(),
  receivedEventCount: z.int().min(0),
  isCurrentDevice: z.boolean(),
  capabilities: capabilityListSchema.nullable().optional(),
  capabilityChanges: z.array(capabilityChangeSchema).max(5).optional(),
});
export type ActivatedDevice = z.output<typeof activatedDeviceSchema>;

export const activatedDevicesPageSchema = z.strictObject({
  ok: z.literal(true),
  organizationId: cloudIdSchema,
  storeId: cloudIdSchema,
  serverTime: cloudTimeSchema,
  items: z.array(activatedDeviceSchema).max(100),
  nextCursor: cloudIdSchema.nullable(),
  capabilityManagementVersion: z.int().positive().optional(),
  canManageCapabilities: z.boolean().optional(),
  manageableCapabilities: capabilityListSchema.optional(),
});
export type ActivatedDevicesPage = z.output<typeof activatedDevicesPageSchema>;
