/*
 * Checks when the services client asks for a restart and when it hands an answer or error on as it
 * came. A stubbed `window` holds one bridge object, and each test replaces its `services` member
 * before calling the client.
 */
import { expect, test, vi } from "vitest";

const bridge: { services?: object } = {};
vi.stubGlobal("window", { orvelaPOS: bridge });
/**
 * Imported only after the stub is set, because a static import would be evaluated first and could
 * read `window` too early.
 */
const { deleteServiceSection, listServiceSections, listServices } = await import("./services-client.ts");

const token = "token";
const pageOf = (kind: string) => async () => ({ items: [{ kind }] });
const refusing = (text: string) => () => Promise.reject(new Error(`Error invoking remote method 'x': Error: ${text}`));
/**
 * The case's operations are spread last, so they can replace the default `listPage`.
 */
const offer = (operations: object) => ({ listPage: pageOf("SERVICE"), save: vi.fn(), ...operations });

test.each<[string, object | undefined, () => Promise<unknown>]>([
  ["has no services", undefined, () => listServices({ token })],
  ["lacks the operation", offer({}), () => deleteServiceSection({ token, sectionId: "a" })],
  ["answers with a product", offer({ listPage: pageOf("PRODUCT") }), () => listServices({ token })],
  [
    "has no handler",
    offer({ listSections: refusing("No handler registered for 'services:listSections'") }),
    () => listServiceSections({ token }),
  ],
])("asks for a restart when the service process %s", async (_, services, call) => {
  bridge.services = services;
  await expect(call()).rejects.toThrow(/^SERVICES_RESTART_REQUIRED: /);
});

test("passes services and other failures on unchanged", async () => {
  bridge.services = offer({ listSections: refusing("No handler registered for 'products:list'") });
  expect(await listServices({ token })).toEqual({ items: [{ kind: "SERVICE" }] });
  await expect(listServiceSections({ token })).rejects.toThrow("'products:list'");
});
