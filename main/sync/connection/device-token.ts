// The credential of every cloud request. It is stored encrypted: by the operating system where that is offered ("v2"),
// else under a key file of the data directory ("v1").
import path from "node:path";
import { getDesktop } from "../../desktop/desktop.ts";
import { decryptText, encryptText, loadKeyFile } from "../../runtime/encryption.ts";
import { AppError } from "../../runtime/errors.ts";
import { isNamedHere } from "../../runtime/named-places.ts";
import { getDataDirectory } from "../../runtime/profile.ts";
import type { CloudSettings } from "./settings.ts";

const operatingSystemPrefix = "v2:";
let loaded: { key: Buffer; file: string } | null = null;

export async function encryptCloudDeviceToken(token: string): Promise<string> {
  const { secrets } = getDesktop();
  if (!(await secrets.isAvailable())) return encryptText(token, loadKey());
  return operatingSystemPrefix + Buffer.from(await secrets.protect(token)).toString("base64");
}

/**
 * Null when no token is stored. It can be read only where it was stored, and for an address that was named there: a
 * restored backup of another workstation, or one that somebody has changed, thus waits for a new code.
 */
export async function readStoredDeviceToken({
  apiUrl,
  encryptedDeviceToken,
}: Pick<CloudSettings, "apiUrl" | "encryptedDeviceToken">): Promise<string | null> {
  if (!encryptedDeviceToken) return null;
  try {
    if (!apiUrl || !isNamedHere(apiUrl)) throw new Error("The address of the cloud was not named here.");
    return await decryptCloudDeviceToken(encryptedDeviceToken);
  } catch {
    const sentences = ["Token appareil cloud impossible à lire.", "Saisissez un nouveau code d’activation."];
    throw new AppError("CLOUD_API_TOKEN_INVALID", sentences.join(" "));
  }
}

/** Whether this till can sign in to its cloud. One that replaces another computer can't until it gets a new code. */
export const hasOwnDeviceToken = async (settings: CloudSettings): Promise<boolean> =>
  (await readStoredDeviceToken(settings).catch(() => null)) !== null;

/** Follows the stored form, whichever one this workstation would choose today. */
async function decryptCloudDeviceToken(stored: string): Promise<string> {
  if (!stored.startsWith(operatingSystemPrefix)) return decryptText(stored, loadKey(), "cloud device token");
  const { secrets } = getDesktop();
  if (!(await secrets.isAvailable())) throw new Error("Operating-system token encryption is unavailable.");
  return secrets.reveal(Buffer.from(stored.slice(operatingSystemPrefix.length), "base64"));
}

function loadKey(): Buffer {
  const file =
    process.env.ORVELA_POS_CLOUD_DEVICE_TOKEN_KEY_PATH ??
    path.join(getDataDirectory(), "cloud-device-token-encryption.key");
  if (loaded?.file !== file) loaded = { key: loadKeyFile(file), file };
  return loaded.key;
}
