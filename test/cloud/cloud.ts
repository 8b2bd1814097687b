// The cloud service for tests: a real HTTP server on loopback with one store. A test can make any request fail.
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { activationRoutes } from "./activation-routes.ts";
import { deviceRoutes } from "./device-routes.ts";
import { cutConnection, type Fault } from "./faults.ts";
import { mediaRoutes } from "./media-routes.ts";
import { type Answer, type CloudCall, type Json, type Route, refusal } from "./route.ts";
import { startTestStorage, type TestStorage } from "./storage.ts";
import { CloudStore } from "./store.ts";
import { syncRoutes } from "./sync-routes.ts";

export interface TestCloud {
  apiUrl: string;
  store: CloudStore;
  storage: TestStorage;
  /** Every request so far, oldest first. */
  calls: CloudCall[];
  /** While this is set, every connection is cut. */
  isOffline: boolean;
  /** The next request to this path meets the fault. Several faults for one path wait their turn. */
  failNext(path: string, fault: Fault): void;
  /** Forgets the faults that no request has met yet. */
  clearFaults(): void;
  stop(): Promise<void>;
}

export async function startTestCloud(): Promise<TestCloud> {
  const store = new CloudStore();
  const storage = await startTestStorage();
  const routes = [
    ...syncRoutes(store),
    ...mediaRoutes(store, storage),
    ...activationRoutes(store),
    ...deviceRoutes(store),
  ];
  const faults = new Map<string, Fault[]>();

  async function respond(request: IncomingMessage): Promise<Answer | null> {
    const call = await readCall(request);
    cloud.calls.push(call);
    const fault = cloud.isOffline ? cutConnection : faults.get(call.path)?.shift();
    const serve = () => answer(routes, store, call);
    return fault ? fault(serve) : serve();
  }

  const server = createServer((request, response) => {
    void respond(request)
      .catch((error) => refusal(500, `The tests' cloud failed: ${error}`))
      .then((reply) => {
        if (!reply) return response.destroy();
        return response.writeHead(reply.status, { "Content-Type": "application/json" }).end(JSON.stringify(reply.body));
      });
  });
  // A connection that the server closed for being idle would look like a fault to the till.
  server.keepAliveTimeout = 0;
  await once(server.listen(0, "127.0.0.1"), "listening");

  const cloud: TestCloud = {
    apiUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    store,
    storage,
    calls: [],
    isOffline: false,
    failNext: (path, fault) => faults.set(path, [...(faults.get(path) ?? []), fault]),
    clearFaults: () => faults.clear(),
    async stop() {
      await storage.stop();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return cloud;
}

async function readCall(request: IncomingMessage): Promise<CloudCall> {
  const url = new URL(request.url ?? "", "http://cloud");
  return {
    method: request.method ?? "",
    path: url.pathname,
    query: Object.fromEntries(url.searchParams),
    headers: request.headers,
    body: JSON.parse((await text(request)) || "{}"),
  };
}

/** The first route that matches answers. Unless it is public, the caller must be a device of the store. */
function answer(routes: readonly Route[], store: CloudStore, call: CloudCall): Answer {
  for (const route of routes) {
    const params = paramsOf(route, call);
    if (!params) continue;
    if (route.isPublic) return route.answer({ ...call, params });
    const device = store.devices.find(({ token }) => call.headers.authorization === `Bearer ${token}`);
    if (!device) return refusal(401, "Unknown device token.");
    if (device.isRevoked) return refusal(403, "This device is revoked.");
    if (call.headers["x-orvelapos-store-id"] !== store.id) return refusal(403, "This device belongs to another store.");
    return route.answer({ ...call, params, device });
  }
  return refusal(404);
}

function paramsOf({ name }: Route, { method, path }: CloudCall): Json | null {
  const match = new RegExp(`^${name.replace(/:(\w+)/g, "(?<$1>[^/]+)")}$`).exec(`${method} ${path}`);
  const params = Object.entries(match?.groups ?? {}).map(([key, value]) => [key, decodeURIComponent(value)]);
  return match && Object.fromEntries(params);
}
