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
  const owner = createHash("sha256").update(`${userInfo().username}\n${folder}`).digest("hex").slice(0, 24);
  const address = addressOf(`orvela-pos-${owner}`);
  const server = createServer((visitor) => {
    visitor.on("error", () => {});
    visitor.end();
    onSecondStart();
  });
  if (await listens(server, address)) {
    server.unref();
    return () => void server.close();
  }
  await new Promise<void>((resolve) => {
    const visitor = connect(address);
    visitor.on("connect", () => visitor.end());
    visitor.on("error", () => {});
    visitor.on("close", () => resolve());
    visitor.resume();
  });
  return null;
}

function listens(server: Server, address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once("error", (error: NodeJS.ErrnoException) =>
      error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true));
  });
}
