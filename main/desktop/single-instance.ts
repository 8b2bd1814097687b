import { createHash } from "node:crypto";
import { connect, createServer, type Server } from "node:net";
import { userInfo } from "node:os";
import type { Stop } from "./emitter.ts";

/** Allows one instance per user and data directory. If another is running, notifies it and returns null. */
export async function claimInstance(
  folder: string,
  addressOf: (name: string) => string,
  onSecondStart: () => void,
): Promise<Stop | null> {
  // On Windows, a path in another letter case names the same folder.
  const place = process.platform === "win32" ? folder.toLowerCase() : folder;
  const owner = createHash("sha256").update(`${userInfo().username}\n${place}`).digest("hex").slice(0, 24);
  const address = addressOf(`orvela-pos-${owner}`);
  // Asked before listening, because Wine lets two processes listen on one name.
  if (await notify(address)) return null;
  const server = createServer((visitor) => {
    visitor.on("error", () => {});
    visitor.end();
    onSecondStart();
  });
  if (await listens(server, address)) {
    server.unref();
    return () => void server.close();
  }
  await notify(address);
  return null;
}

/** False if nobody listens there. */
function notify(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    let hasConnected = false;
    const visitor = connect(address, () => {
      hasConnected = true;
      visitor.end();
    });
    visitor.on("error", () => {});
    visitor.on("close", () => resolve(hasConnected));
    visitor.resume();
  });
}

function listens(server: Server, address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true));
  });
}
