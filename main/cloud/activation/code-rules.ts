// The form of an activation code, its state, and what it lets a new workstation do.
import { randomBytes } from "node:crypto";
import type { Row } from "../../../schema/tables.ts";
import type { CloudCapability } from "../../../shared/cloud/capabilities.ts";
import { sha256 } from "../../sync/contract/digests.ts";

export type CodeRow = Row<"ActivationCode">;
type CodeState = Pick<CodeRow, "status" | "usedAt" | "revokedAt" | "expiresAt">;

export const normalizeCode = (text: string, maxLength: number): string =>
  text
    .trim()
    .replace(/\s+/g, "-")
    .replace(/[^\w-]/g, "")
    .toUpperCase()
    .slice(0, maxLength);

const randomHex = (byteCount: number): string => randomBytes(byteCount).toString("hex").toUpperCase();

export const buildActivationCode = (storeCode: string): string =>
  [normalizeCode(storeCode, 10) || "STORE", randomHex(4), randomHex(4), randomHex(4)].join("-");

export const buildActivationDeviceCode = (username: string): string =>
  `ACT-${normalizeCode(username, 24) || "USER"}-${randomHex(2)}`;

/** The database and the cloud know a code only by this digest. */
export const hashActivationCode = (code: string): string => sha256(code.trim().toUpperCase());

export function previewActivationCode(code: string): string {
  const parts = code.split("-");
  return parts.length >= 3 ? `${parts[0]}-****-${parts.at(-1)}` : `****-${code.slice(-4)}`;
}

export const isUsed = ({ status, usedAt }: CodeState): boolean => status === "USED" || usedAt !== null;
export const isRevoked = ({ status, revokedAt }: CodeState): boolean => status === "REVOKED" || revokedAt !== null;

/** Nothing is written when a code expires, so its status is worked out at every read. */
export function effectiveActivationStatus(code: CodeState, at: Date): CodeRow["status"] {
  if (isUsed(code)) return "USED";
  if (isRevoked(code)) return "REVOKED";
  return code.status === "EXPIRED" || (code.expiresAt && code.expiresAt <= at) ? "EXPIRED" : "ACTIVE";
}

/** The settings of the shop. Those of a workstation are never sent. */
const sharedSettings = ["settings.general.", "settings.receipt.", "settings.pos.", "settings.payments."];

/** A workstation may send what the role of its user may change. */
export function grantCapabilities(permissionKeys: readonly string[]): CloudCapability[] {
  const changingKeys = permissionKeys.filter((key) => !/\.read$|\.view|\.export/.test(key));
  const changes = (...prefixes: string[]) =>
    changingKeys.some((key) => prefixes.some((prefix) => key.startsWith(prefix)));
  const holds = (key: string) => permissionKeys.includes(key);
  const rules: [CloudCapability, boolean][] = [
    ["sync:read", true],
    [
      "sync:write:operations",
      changes(
        ...[
          "sales.",
          "payments.",
          "cash_",
          "returns.",
          "stock.",
          "purchases.",
          "customers.credit.",
          "customers.loyalty.",
        ],
        // A new article comes with its first stock.
        ...["products.", "variants."],
      ),
    ],
    [
      "sync:write:master-data",
      changes("products.", "services.", "variants.", "customers.", "suppliers.", "purchases.", "promotions.", "taxes."),
    ],
    ["sync:write:users", holds("cloud_api.manage") || changes("users.", "roles.")],
    ["sync:write:configuration", holds("cloud_api.manage") || changes(...sharedSettings)],
    ["activation:manage", holds("activation_codes.manage")],
    ["bootstrap:publish", holds("activation_codes.manage")],
    ["devices:manage", holds("devices.manage")],
  ];
  return rules.filter(([, isGranted]) => isGranted).map(([capability]) => capability);
}
