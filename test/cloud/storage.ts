// The object storage of the tests' cloud: a second port, reached only by the addresses that the cloud hands out.
import { createHash } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";

export interface Asset {
  assetId: string;
  sha256: string;
  contentType: string;
  sizeBytes: number;
}

export interface TestStorage {
  /** By asset id. An asset has bytes once it is uploaded; a test may replace them. */
  objects: Map<string, { asset: Asset; bytes?: Buffer }>;
  /** The method of every request so far. */
  calls: string[];
  /** Without it, a download is streamed with no length. */
  announcesLength: boolean;
  urlOf(assetId: string): string;
  stop(): Promise<void>;
}

export const checksumOf = ({ sha256 }: Asset): string => Buffer.from(sha256, "hex").toString("base64");

export async function startTestStorage(): Promise<TestStorage> {
  async function respond(request: IncomingMessage): Promise<{ status: number; bytes?: Buffer }> {
    const { method = "", headers, url = "" } = request;
    const bytes = await buffer(request);
    storage.calls.push(method);
    if (Object.keys(headers).some((name) => /^(authorization|x-orvelapos-)/.test(name))) return { status: 400 };
    const object = storage.objects.get(url.slice(1));
    if (!object) return { status: 403 };
    if (method === "GET") return object.bytes ? { status: 200, bytes: object.bytes } : { status: 404 };
    const isAsAnnounced =
      headers["content-type"] === object.asset.contentType &&
      headers["content-length"] === String(object.asset.sizeBytes) &&
      headers["x-amz-checksum-sha256"] === checksumOf(object.asset) &&
      createHash("sha256").update(bytes).digest("hex") === object.asset.sha256;
    if (method !== "PUT" || !isAsAnnounced) return { status: 400 };
    object.bytes = bytes;
    return { status: 200 };
  }

  const server = createServer((request, response) => {
    respond(request).then(
      ({ status, bytes = Buffer.alloc(0) }) =>
        response.writeHead(status, storage.announcesLength ? { "Content-Length": bytes.length } : {}).end(bytes),
      () => response.destroy(),
    );
  });
  server.keepAliveTimeout = 0;
  await once(server.listen(0, "127.0.0.1"), "listening");

  const storage: TestStorage = {
    objects: new Map(),
    calls: [],
    announcesLength: true,
    urlOf: (assetId) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${assetId}`,
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return storage;
}
