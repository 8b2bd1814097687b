import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { chmod, mkdir, open, rm } from "node:fs/promises";
import path from "node:path";
import { renameWithTransientRetry } from "../../runtime/files.ts";
import { getBaseRuntimeRoot } from "../../runtime/profile.ts";
import { ask, type Release } from "./release.ts";

const stalledMs = 60_000;
const stopped = "Le téléchargement n’avance plus.";
const changed = "L’installateur téléchargé ne correspond pas à la version publiée.";

const downloadFolder = () => path.join(getBaseRuntimeRoot(), "updates");

/** Retries, because the program that ran the last installer lies there and may not have ended yet. */
export const removeDownloads = () => rm(downloadFolder(), { recursive: true, force: true, maxRetries: 5 });

/** Returns the path of the installer after verifying that it is the published file. */
export async function downloadInstaller(
  { version, installer }: Release,
  onProgress: (percent: number) => void,
): Promise<string> {
  const folder = downloadFolder();
  await removeDownloads();
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const file = path.join(folder, `orvela-pos-${version}${process.platform === "win32" ? ".exe" : ""}`);
  const unfinished = `${file}.part`;
  try {
    await download(installer, unfinished, onProgress);
    await assertPublished(unfinished, installer);
    await chmod(unfinished, 0o700);
    await renameWithTransientRetry(unfinished, file);
    return file;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

async function download(
  { address, sizeBytes }: Release["installer"],
  file: string,
  onProgress: (percent: number) => void,
): Promise<void> {
  const stalled = new AbortController();
  const timer = setTimeout(() => stalled.abort(new Error(stopped)), stalledMs);
  const handle = await open(file, "wx", 0o600);
  try {
    const { body } = await ask(address, { signal: stalled.signal });
    let received = 0;
    for await (const part of body ?? []) {
      timer.refresh();
      received += part.length;
      if (received > sizeBytes) throw new Error(changed);
      await handle.write(part);
      onProgress((100 * received) / sizeBytes);
    }
    await handle.sync();
  } catch (cause) {
    // This is how fetch reports a connection that breaks in the middle of the file.
    throw cause instanceof TypeError ? new Error(stopped, { cause }) : cause;
  } finally {
    clearTimeout(timer);
    await handle.close();
  }
}

/** Called again just before the installer runs, because the file may have been on disk for days. */
export async function assertPublished(file: string, { sha256 }: Release["installer"]): Promise<void> {
  const hash = createHash("sha256");
  for await (const part of createReadStream(file)) hash.update(part);
  if (hash.digest("hex") !== sha256) throw new Error(changed);
}
