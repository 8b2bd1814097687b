// The manifest lists the files of a backup package.
import { readFileSync } from "node:fs";
import path from "node:path";
import { z } from "zod";
import { readJson } from "../../shared/untrusted.ts";
import { AppError } from "../runtime/errors.ts";
import { isOrdinaryFile } from "../runtime/files.ts";

export const packageSuffix = ".backup";
/** The folder of a backup that another till has made. */
export const receivedPackageName = (backupId: string): string => `cloud-${backupId}${packageSuffix}`;
/** Beside the packages. It holds what has arrived so far of those of other tills. */
export const stagingName = ".cloud-staging";
export const packagedDatabase = "orvela-pos.db";
export const packagedImages = "assets/product-images";
export const packagedKey = "assets/promotion-code-encryption.key";
const format = "orvela-pos-backup";
const formatVersion = 1;

const nullableText = z.string().nullable().catch(null);
const contentShape = { sizeBytes: z.number().catch(0), sha256: z.string().catch("") };

// Unreadable descriptive fields fall back to defaults. Only the files and their digests decide whether a package is
// valid.
const manifestSchema = z.object({
  format: z.literal(format),
  formatVersion: z.literal(formatVersion),
  backupId: z.string().min(1),
  createdAt: z.string(),
  source: z.enum(["MANUAL", "AUTOMATIC", "PRE_RESTORE"]),
  appVersion: nullableText,
  schemaVersion: nullableText,
  database: z.object({
    fileName: z.literal(packagedDatabase),
    ...contentShape,
    integrityCheck: nullableText,
  }),
  assets: z.array(z.object({ relativePath: z.string().refine(isAllowedAssetPath), ...contentShape })),
  createdBy: z
    .object({ userId: nullableText, userName: nullableText, roleName: nullableText, sessionId: nullableText })
    .catch({ userId: null, userName: null, roleName: null, sessionId: null }),
  store: z.object({ storeId: nullableText, registerId: nullableText }).catch({ storeId: null, registerId: null }),
  warning: nullableText,
});

export type BackupManifest = z.output<typeof manifestSchema>;
export type BackupSource = BackupManifest["source"];
export type PackagedFile = BackupManifest["assets"][number];

/** A package folder with its manifest. */
export interface BackupPackage {
  readonly path: string;
  readonly manifest: BackupManifest;
}

export const newManifest = (content: Omit<BackupManifest, "format" | "formatVersion">): BackupManifest => ({
  format,
  formatVersion,
  ...content,
});

export const manifestPath = (packagePath: string): string => path.join(packagePath, "manifest.json");

const invalidManifest = () => new AppError("BACKUP_INVALID", "Manifest backup invalide.");

export function readManifest(packagePath: string): BackupManifest {
  const file = manifestPath(packagePath);
  if (!isOrdinaryFile(file)) throw invalidManifest();
  return validateManifestShape(JSON.parse(readFileSync(file, "utf8")));
}

/** A first look at a package from elsewhere. Its files are checked before a restore. */
export function isPackageOf(packagePath: string, backupId: string): boolean {
  if (![manifestPath(packagePath), path.join(packagePath, packagedDatabase)].every(isOrdinaryFile)) return false;
  const head = manifestSchema.pick({ format: true, formatVersion: true, backupId: true });
  return head.safeParse(readJson(readFileSync(manifestPath(packagePath), "utf8"))).data?.backupId === backupId;
}

function validateManifestShape(manifest: unknown): BackupManifest {
  const parsed = manifestSchema.safeParse(manifest);
  if (parsed.success) return parsed.data;
  const isOfOtherFormat = parsed.error.issues.some(
    ({ path: [field] }) => field === "format" || field === "formatVersion",
  );
  if (isOfOtherFormat) throw new AppError("BACKUP_INCOMPATIBLE", "Format backup incompatible.");
  throw invalidManifest();
}

/** Only images and the promotion code key are allowed, and no path may lead out of the package. */
export function isAllowedAssetPath(relativePath: string): boolean {
  if (relativePath.includes("\\") || relativePath.includes("..")) return false;
  return relativePath === packagedKey || relativePath.startsWith(`${packagedImages}/`);
}

export const totalSizeBytes = ({ database, assets }: BackupManifest): number =>
  assets.reduce((total, { sizeBytes }) => total + sizeBytes, database.sizeBytes);
