// What the update feed offers. It is a plain folder on the web: `release.json` describes the newest release, the
// installers lie beside it, and `release.json.sig` holds the description's Ed25519 signature in base64.
import { createPublicKey, verify } from "node:crypto";
import { z } from "zod";
import { buildSetting } from "../../runtime/build-settings.ts";

const releaseSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+(-[\w.]+)?$/),
  /** By system, such as "win32-x64". */
  installers: z.record(
    z.string(),
    z.object({ file: z.string().min(1), sizeBytes: z.int().positive(), sha256: z.string().regex(/^[0-9a-f]{64}$/) }),
  ),
});

export interface Release {
  version: string;
  installer: { address: URL; sizeBytes: number; sha256: string };
}

/** Settings of the build: `config.update_feed` and, for a feed without https, `config.update_key` in package.json. */
export const getFeedAddress = (): string => buildSetting("update_feed");

const answerTimeoutMs = 20_000;
const maxDescriptionBytes = 1024 * 1024;
const unreadable = "La description de la version est illisible.";

/** The release on offer, or null when it is not newer than this application. */
export async function findNewerRelease(currentVersion: string): Promise<Release | null> {
  const feed = new URL(getFeedAddress().replace(/\/*$/, "/"));
  const description = await readTrusted(new URL("release.json", feed));
  const { version, installers } = parseDescription(description.toString("utf8"));
  if (!isNewer(version, currentVersion)) return null;
  const installer = installers[`${process.platform}-${process.arch}`];
  if (!installer) throw new Error("Aucun installateur n’est publié pour ce système.");
  return { version, installer: { ...installer, address: new URL(installer.file, feed) } };
}

function parseDescription(text: string) {
  try {
    return releaseSchema.parse(JSON.parse(text));
  } catch (cause) {
    throw new Error(unreadable, { cause });
  }
}

/** The release description decides which program is run, so it must come over https or carry a valid signature. */
async function readTrusted(address: URL): Promise<Buffer> {
  const key = buildSetting("update_key");
  if (!key && address.protocol !== "https:") throw new Error(untrusted);
  const description = await read(address);
  if (key) {
    const signature = Buffer.from((await read(new URL(`${address}.sig`))).toString("utf8"), "base64");
    const publicKey = createPublicKey({ key: Buffer.from(key, "base64"), format: "der", type: "spki" });
    if (!verify(null, description, publicKey, signature)) throw new Error(untrusted);
  }
  return description;
}

const untrusted = "La description de la version ne vient ni par https ni avec une signature valide.";

async function read(address: URL): Promise<Buffer> {
  // A redirect could lead away from https.
  const response = await ask(address, { redirect: "error", signal: AbortSignal.timeout(answerTimeoutMs) });
  const pieces: Uint8Array[] = [];
  let length = 0;
  try {
    for await (const piece of response.body ?? []) {
      pieces.push(piece);
      length += piece.length;
      if (length > maxDescriptionBytes) break;
    }
  } catch (error) {
    unreachable(error);
  }
  if (length > maxDescriptionBytes) throw new Error(unreadable);
  return Buffer.concat(pieces);
}

export async function ask(address: URL, options: RequestInit): Promise<Response> {
  const response = await fetch(address, options).catch(unreachable);
  if (!response.ok) throw new Error(`Le serveur de mises à jour a répondu ${response.status}.`);
  return response;
}

function unreachable(cause: unknown): never {
  throw new Error("Le serveur de mises à jour est injoignable.", { cause });
}

/** Pre-releases such as 2.0.0-beta are never offered. */
const isNewer = (version: string, currentVersion: string): boolean =>
  !version.includes("-") && version.localeCompare(currentVersion, "en", { numeric: true }) > 0;
