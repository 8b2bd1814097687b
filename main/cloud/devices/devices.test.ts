// The store's registry, the cloud's list of devices, their capabilities, and this till's token.
import { describe, expect, test } from "vitest";
import type { TestCloud } from "../../../test/cloud/cloud.ts";
import { connectShopForEachTest } from "../../../test/cloud/connected-shop.ts";
import { recordIdOf } from "../../../test/cloud/device-routes.ts";
import { answering, changingReply, cutConnection, type Fault, loseReply } from "../../../test/cloud/faults.ts";
import type { Json } from "../../../test/cloud/route.ts";
import type { CloudDevice } from "../../../test/cloud/store.ts";
import { auditedAs, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { addUser } from "../../../test/fixtures/users.ts";
import type { TestShop } from "../../../test/shop.ts";

/**
 * Every capability in this set is also in the next one, so an edit from `selling` to `reading`
 * takes a single capability away.
 */
const reading = ["sync:read"];
const selling = ["sync:read", "sync:write:operations"];

/**
 * These are set again for each test. The helpers below read them when they are called, so a test
 * that replaces `token` also changes who the later requests come from.
 */
let shop: TestShop;
let cloud: TestCloud;
let token: string;
let own: CloudDevice;
let other: CloudDevice;
connectShopForEachTest([], (ready) => {
  ({ shop, cloud, device: own } = ready);
  token = shop.token;
  other = cloud.store.addDevice({ capabilities: selling });
});

/**
 * The fields that are returned here are laid over the cloud's genuine reply. The cloud still does
 * its work, and the rest of the reply stays as it was.
 */
const changing = (changes: Json) => changingReply(() => changes);

test("the registry records a device under a code that is unique once normalized", async () => {
  // The changes come last in the spread, so a case can override the default name and type or add
  // an id, a store or a user.
  const save = (device: object) =>
    shop.requestUnchecked("storeDevices:save", { token, device: { name: "Caisse", type: "POS", ...device } });
  // The code is trimmed, put in capitals and its inner spaces become one hyphen: " caisse  2 " is
  // stored as "CAISSE-2".
  const { id, ...saved } = await save({ code: " caisse  2 ", status: "ACTIVE", userId: addUser("awa").id });
  expect(saved).toMatchObject({ code: "CAISSE-2", userName: "awa", activationSummary: { state: "NONE" } });
  // The same device may take its own code again. The user was left out and is therefore cleared,
  // while the status that was left out stays ACTIVE.
  expect(await save({ id, code: "caisse-2" })).toMatchObject({ id, status: "ACTIVE", userId: null });
  // Without an id this is a second device, and "Caisse 2" normalizes to the "CAISSE-2" that the
  // first one holds.
  await expect(save({ code: "Caisse 2" })).rejects.toThrow(/^DEVICE_CODE_CONFLICT/);
  await expect(save({ code: "é!" })).rejects.toThrow(/^DEVICE_CODE_INVALID/);
  await expect(save({ code: "C3", storeId: "other" })).rejects.toThrow(/^STORE_SCOPE_UNSUPPORTED/);
  // An id that matches no device is an error. It does not fall back to creating one.
  await expect(save({ code: "C3", id: "none" })).rejects.toThrow("NOT_FOUND: Poste introuvable.");

  // `save` uses this weaker session from here on. Reading activation codes is enough to list the
  // devices but not to save one.
  token = shop.signInWith(["activation_codes.read"]);
  expect(await shop.request("storeDevices:list", { token })).toMatchObject([{ id }]);
  await expect(save({ code: "C3" })).rejects.toThrow(/^FORBIDDEN/);
  await expect(shop.request("storeDevices:list", { token: shop.signInWith([]) })).rejects.toThrow(/^FORBIDDEN/);
});

test("the cloud's list is given whole and consistent, or not at all", async () => {
  const third = cloud.store.addDevice();
  const list = () => shop.request("storeDevices:listActivated", { token });
  // Changes the first item of one page. On the first page that item is this till's own device.
  const changingFirst = (changes: Json) =>
    changingReply(({ items: [first, ...rest] }) => ({ items: [{ ...first, ...changes }, ...rest] }));
  // The order of the manageable capabilities carries no meaning, so this change must be accepted.
  // The cases below also use it as a harmless first reply, so that the fault after it meets the
  // second request.
  const reordered = changingReply((page) => ({ manageableCapabilities: page.manageableCapabilities.toReversed() }));
  cloud.failNext("/devices", reordered);
  expect(await list()).toMatchObject({
    items: [{ isCurrentDevice: true }, { deviceId: other.id }, { deviceId: third.id }],
    canManageCapabilities: true,
  });
  expect(cloud.calls[0]?.headers["x-orvelapos-device-permissions-version"]).toBe("2");

  // Each case holds the faults for successive requests of one listing, then the start of the
  // refusal. The two-fault cases show that a problem on a later page refuses the whole list, for
  // example a device id that an earlier page already gave.
  const refusals: [Fault[], string][] = [
    [[answering(404)], "CLOUD_DEVICES_UNAVAILABLE"],
    [[reordered, cutConnection], "CLOUD_DEVICES_REQUEST_FAILED: Connexion"],
    [[changing({ storeId: "other" })], "RESPONSE_INVALID: La réponse"],
    [[changingFirst({ token: "secret" })], "RESPONSE_INVALID: La réponse"],
    [[changingFirst({ capabilityChanges: undefined })], "RESPONSE_INVALID: Les autorisations"],
    [[changing({ canManageCapabilities: false })], "RESPONSE_INVALID: Les autorisations"],
    [[reordered, changing({ nextCursor: "2" })], "RESPONSE_INVALID: La pagination"],
    [[reordered, changingFirst({ deviceId: other.id })], "RESPONSE_INVALID: La liste"],
    [[changingFirst({ isCurrentDevice: false })], "RESPONSE_INVALID: La liste"],
  ];
  for (const [faults, refusal] of refusals) {
    for (const fault of faults) cloud.failNext("/devices", fault);
    await expect(list()).rejects.toThrow(refusal);
  }
  // The loop stops at 101 devices. The list is then refused instead of being cut short.
  while (cloud.store.devices.length <= 100) cloud.store.addDevice();
  await expect(list()).rejects.toThrow(/^CLOUD_DEVICES_LIST_LIMIT/);
});

describe("an edit of capabilities", () => {
  // By default this takes `sync:write:operations` away from the other device. The expected
  // capabilities are what the cloud holds at the time of the call, reversed to show that their
  // order does not count.
  const edit = (changes: object = {}) =>
    shop.requestUnchecked("storeDevices:updateCapabilities", {
      token,
      deviceId: recordIdOf(other),
      capabilities: reading,
      expectedCapabilities: other.capabilities.toReversed(),
      ...changes,
    });
  const audited = () => auditedAs("cloud_api.device_capabilities_updated");

  test("is audited when it changed something, and stands when the audit fails", async () => {
    // The other device already has these capabilities, so nothing changes and no audit entry is
    // due.
    expect(await edit({ capabilities: selling })).toMatchObject({ changed: false });
    expect(await edit({ reason: " Vol " })).toMatchObject({ changed: true, capabilities: reading });
    // The cloud has already made the change when the audit fails, so the edit must still be
    // reported as done.
    expect(await withFailingAudit(() => edit({ capabilities: selling }))).toMatchObject({ changed: true });
    // One entry for three edits: the first changed nothing and the third could not be audited. The
    // reason is stored trimmed.
    expect(audited()).toMatchObject([{ cloudDeviceId: recordIdOf(other), reason: "Vol" }]);
  });

  test("may keep what this till can't grant, but is refused before it is sent otherwise", async () => {
    // This till can manage devices but does not itself hold `sync:write:operations`, which the
    // other device has.
    own.capabilities = ["sync:read", "devices:manage"];
    // The first case has a write capability without `sync:read`. The conflict case expects
    // `reading` while the device holds `selling`. The last one adds a capability that neither
    // device has.
    const refused: [object, string][] = [
      [{ capabilities: ["sync:write:operations"] }, "INVALID"],
      [{ deviceId: "../self" }, "INVALID"],
      [{ deviceId: other.id }, "TARGET_UNAVAILABLE"],
      [{ deviceId: recordIdOf(own) }, "SELF_EDIT"],
      [{ deviceId: recordIdOf(cloud.store.addDevice({ capabilities: ["*"] })) }, "UNSUPPORTED"],
      [{ expectedCapabilities: reading }, "CONFLICT"],
      [{ capabilities: [...selling, "sync:write:users"] }, "FORBIDDEN"],
    ];
    for (const [changes, kind] of refused) await expect(edit(changes)).rejects.toThrow(`_CAPABILITIES_${kind}: `);
    await expect(edit({ token: shop.signInWith(["cloud_api.manage"]) })).rejects.toThrow(/^FORBIDDEN: La gestion/);
    // The requests that change capabilities are POSTs, so an empty list proves that each refusal
    // came before sending.
    expect(cloud.calls.filter(({ method }) => method === "POST")).toEqual([]);

    // The edit drops the administration capability and keeps `sync:write:operations`. Keeping it
    // is allowed although this till could not grant it.
    other.capabilities = [...selling, "sync:write:administration"];
    expect(await edit({ capabilities: selling })).toMatchObject({ changed: true });
  });

  test("that the cloud does not confirm is not audited", async () => {
    // A 409 is told apart by the status in its body. In the third case the cloud answers with
    // other capabilities than those asked for, and in the last one the till can't know whether the
    // edit was made.
    const refusals: [Fault, string][] = [
      [answering(409, { status: "device_capabilities_scope_missing" }), "CLOUD_STORE_MAPPING_CONFLICT"],
      [answering(409), "CLOUD_DEVICE_CAPABILITIES_CONFLICT"],
      [changing({ capabilities: selling }), "CLOUD_DEVICE_CAPABILITIES_RESPONSE_INVALID"],
      [loseReply, "CLOUD_DEVICE_CAPABILITIES_UNCONFIRMED"],
    ];
    for (const [fault, refusal] of refusals) {
      cloud.failNext(`/devices/${recordIdOf(other)}/capabilities`, fault);
      await expect(edit()).rejects.toThrow(`${refusal}: `);
    }
    expect(audited()).toEqual([]);
  });
});

// The boolean tells whether the cloud really took the new token. With a lost reply it did, and the
// till has to find that out. In the last case the answer replaces the cloud's work, so the old
// token must stay in use.
test.each<[string, Fault, boolean]>([
  ["is confirmed", (serve) => serve(), true],
  ["loses its reply", loseReply, true],
  ["never arrives", cutConnection, false],
  [
    "echoes another token",
    answering(200, { ok: true, deviceToken: "other", rotatedAt: "2026-01-01T00:00:00Z" }),
    false,
  ],
])("after a token rotation that %s, the till holds the token that works", async (_, fault, isRotated) => {
  const before = own.token;
  cloud.failNext("/devices/self/token/rotate", fault);
  // Success and failure both become a text here, so one expectation serves all the cases.
  const outcome = await shop.request("cloudApi:rotateDeviceToken", { token }).then(({ message }) => message, String);
  expect(outcome).toContain(isRotated ? "renouvelé" : "CLOUD_TOKEN_ROTATION_FAILED");
  // The cloud's token and the audit log must agree: an entry exists exactly when the token
  // changed.
  expect([own.token !== before, auditedAs("cloud_api.device_token_rotated").length > 0]).toEqual([
    isRotated,
    isRotated,
  ]);
  // A sync needs a token that the cloud accepts, so this checks what the till has stored and not
  // just what it reported.
  expect(await shop.request("cloudApi:syncNow", { token })).toMatchObject({ success: true });
});
