// Every full pass and every repair looks at all images, so a file is read again only when it has changed.
import { createHash } from "node:crypto";
import { createReadStream, type Stats } from "node:fs";

const maxRemembered = 50_000;
const remembered = new Map<string, { size: number; mtimeMs: number; digest: string }>();

export async function sha256File(file: string, { size, mtimeMs }: Stats): Promise<string> {
  const known = remembered.get(file);
  if (known?.size === size && known.mtimeMs === mtimeMs) return known.digest;
  const hash = createHash("sha256");
  for await (const piece of createReadStream(file)) hash.update(piece);
  const digest = hash.digest("hex");
  if (remembered.size >= maxRemembered) remembered.clear();
  remembered.set(file, { size, mtimeMs, digest });
  return digest;
}
