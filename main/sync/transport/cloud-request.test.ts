/*
 * Sends requests through cloudRequest to real HTTP servers, and checks both what a server saw and
 * what the caller gets back. Each call of ask starts a server of its own and returns the reply
 * together with the first request seen there. The last test shortens the shared timeoutsMs, which
 * has to be put back for whatever runs after it.
 */
import { expect, onTestFinished, test } from "vitest";
import { type Responder, startHttpServer } from "../../../test/fixtures/http-server.ts";
import { buildCloudHeaders, type CloudRequest, cloudRequest } from "./cloud-request.ts";
import { timeoutsMs } from "./http.ts";

async function ask(respond: Responder, request?: CloudRequest) {
  const { url, requests } = await startHttpServer(respond);
  const headers = buildCloudHeaders({ organizationId: null, storeId: "store", deviceId: "till" }, "secret");
  return { reply: await cloudRequest({ apiUrl: `${url}/api`, headers }, "/sync/push", request), seen: requests[0] };
}

test("a request says who sends it, and a refusal comes back as a reply", async () => {
  // The blank in front is trimmed before the text is cut to 300 characters: 11 for the opening
  // words with their blanks, and 289 of the 1000 letters.
  const { reply, seen } = await ask(() => [409, { message: ` Trop tard. ${"x".repeat(1000)}` }], {
    query: { limit: 50, cursor: null },
    body: { a: 1 },
  });
  expect(reply).toMatchObject({ status: 409, isSuccess: false, message: `Trop tard. ${"x".repeat(289)}` });
  expect(seen).toMatchObject({
    method: "POST",
    url: "/api/sync/push?limit=50",
    body: { a: 1 },
    headers: {
      "content-type": "application/json",
      authorization: "Bearer secret",
      "x-orvelapos-protocol-max": "2",
      "x-orvelapos-store-id": "store",
    },
  });
  expect(seen?.headers).not.toHaveProperty("x-orvelapos-organization-id");
});

test.each([301, 307, 308])("a redirect of status %i is a refusal, and the other host gets nothing", async (status) => {
  const other = await startHttpServer(() => [200, { ok: true }]);
  // Fetch would by default follow these, and for 307 and 308 repeat the body at the new address.
  const redirect: Responder = (_, response) => void response.writeHead(status, { location: other.url }).end();
  const { reply } = await ask(redirect, { body: { events: ["sale"] } });
  expect([reply.status, reply.isSuccess, other.requests]).toEqual([status, false, []]);
});

/**
 * Both texts exceed the small bound of 4096 characters. The 5011 of padded are cut among the
 * blanks, so the object still parses; the 5021 of long are cut inside its text and no longer do.
 */
const padded = `{"ok":true}${" ".repeat(5000)}`;
const long = JSON.stringify({ ok: true, text: "é".repeat(5000) });

test.each<[string, string, CloudRequest, boolean]>([
  ["an array", "[]", {}, false],
  ["an object that ends beyond the bound", long, {}, false],
  ["the same within the larger bound", long, { replySize: "bulk" }, true],
  ["an object that ends before the cut", padded, {}, true],
  ["the same where nothing may be cut", padded, { wholeOrNothing: true }, false],
])("the body of %s", async (_, text, request, hasBody) => {
  const { reply } = await ask((_, response) => void response.end(text), request);
  expect(reply.body !== null).toBe(hasBody);
});

test("a reply that breaks off or stalls in its body is no reply, but one that arrives slowly is", async () => {
  const cut = ask((_, response) => void response.write('{"ok":', () => response.destroy()));
  await expect(cut).rejects.toMatchObject({ name: "NoReplyError", isTimeout: false });

  const { small } = timeoutsMs;
  onTestFinished(() => void Object.assign(timeoutsMs, { small }));
  timeoutsMs.small = 200;
  await expect(ask((_, response) => void response.write('{"ok":'))).rejects.toMatchObject({ isTimeout: true });
  // As a page of the journal with two pieces of a backup does on a slow line.
  const { reply } = await ask((_, response) => {
    // Seven pieces from 0 to 300 ms and the end at 350 take longer than the 200 ms allowed. The
    // gaps are only 50 ms, though, and each piece restarts the timer.
    for (const [index, piece] of [...'{"a":1}'].entries()) setTimeout(() => response.write(piece), index * 50);
    setTimeout(() => response.end(), 350);
  });
  expect(reply.body).toEqual({ a: 1 });
});
