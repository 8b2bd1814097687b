/*
 * Checks which cloud addresses are accepted, how an endpoint is joined to one, and how the device
 * token is stored and read back. The address tests are plain calls with a table of cases. The
 * token test works on the one shop opened for the whole file, and its steps depend on their order:
 * a token made while the system's protection is on or off is read again after that has changed.
 */
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { hasModes, modeOf } from "../../../test/fixtures/file-system.ts";
import { openTestShop } from "../../../test/shop.ts";
import { nameHere } from "../../runtime/named-places.ts";
import { getDataDirectory } from "../../runtime/profile.ts";
import { buildCloudEndpointUrl, normalizeApiUrl, readStorageUrl } from "./api-url.ts";
import { encryptCloudDeviceToken, readStoredDeviceToken } from "./device-token.ts";

const shop = await openTestShop();
afterAll(() => shop.close());

test("an address must be https, unless it is this computer's", () => {
  const accepted = [" https://Cloud.test/api// ", "http://LocalHost:81", "http://[::1]/", "  "].map(normalizeApiUrl);
  expect(accepted).toEqual(["https://Cloud.test/api", "http://LocalHost:81", "http://[::1]", null]);
  // What stands before the @ is a user name, so the host here is cloud.test and plain http is
  // refused, although the text begins with localhost.
  expect(() => normalizeApiUrl("http://localhost@cloud.test")).toThrow("HTTPS est obligatoire");
  expect(() => normalizeApiUrl("ftp://localhost")).toThrow("URL API Cloud invalide.");
});

test.each([
  ["https://c.test", "https://storage.test/a?key=1", true],
  ["https://c.test", "http://storage.test/a", false],
  ["https://c.test", "http://127.0.0.1:631/", false],
  ["http://127.0.0.1:81", "http://127.0.0.1:82/a", true],
  ["https://c.test", "file:///etc/hostname", false],
])("the cloud at %s may name %s: %s", (apiUrl, named, isAllowed) => {
  expect(readStorageUrl(apiUrl, named)).toBe(isAllowed ? named : null);
});

// In the last case "/ap" is no whole segment of "/api/health": with a slash added to both,
// "/api/health/" does not begin with "/ap/", so the base path is kept in front.
test.each([
  ["https://c.test", "sync/push", "https://c.test/sync/push"],
  ["https://c.test/api/?key=1#top", "/sync/push", "https://c.test/api/sync/push"],
  ["https://c.test/api/", "/api/health", "https://c.test/api/health"],
  ["https://c.test/ap", "/api/health", "https://c.test/ap/api/health"],
])("%s and %s give %s", (apiUrl, endpoint, url) => {
  expect(buildCloudEndpointUrl(apiUrl, endpoint)).toBe(url);
});

const apiUrl = "https://cloud.test";
const read = (encryptedDeviceToken: string) => readStoredDeviceToken({ apiUrl, encryptedDeviceToken });
const unreadable = { code: "CLOUD_API_TOKEN_INVALID" };

test("a token is protected by the system where it can be, and is read in the form in which it was stored", async () => {
  const keyFile = path.join(getDataDirectory(), "cloud-device-token-encryption.key");
  // Reading refuses a token whose address was not named here, so without this step even the first
  // read would fail.
  nameHere(apiUrl);
  const bySystem = await encryptCloudDeviceToken("secret");
  expect([bySystem.slice(0, 3), await read(bySystem), existsSync(keyFile)]).toEqual(["v2:", "secret", false]);

  shop.desktop.secrets.available = false;
  // The "v2:" prefix alone chooses the way back, so with the system's protection off the read
  // fails and does not fall back to the key file.
  await expect(read(bySystem)).rejects.toMatchObject(unreadable);
  const byKeyFile = await encryptCloudDeviceToken("secret");
  expect(byKeyFile).toMatch(/^v1:/);
  if (hasModes) expect(modeOf(keyFile)).toBe(0o600);
  shop.desktop.secrets.available = true;
  expect(await read(byKeyFile)).toBe("secret");

  const damaged = path.join(getDataDirectory(), "other.key");
  writeFileSync(damaged, "short");
  // The loaded key is remembered together with its path. A different path makes the next read load
  // the short file instead of reusing the good key.
  vi.stubEnv("ORVELA_POS_CLOUD_DEVICE_TOKEN_KEY_PATH", damaged);
  await expect(read(byKeyFile)).rejects.toMatchObject(unreadable);
  expect(readdirSync(getDataDirectory())).toContainEqual(expect.stringMatching(/^other\.key\.damaged-/));
  vi.unstubAllEnvs();
});
