/*
 * Drives the update operations of a test shop against a local HTTP server that plays the release
 * feed. Tests fill the feed through publish, which signs the description with a key pair made for
 * the run, then ask for a check, download or install and compare the status that comes back. The
 * shop and the updater's state live on from one test to the next, while the feed and the public
 * key are set anew before each. Order therefore matters: the test that installs comes last because
 * it ends the application.
 */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { eventually } from "../../../test/eventually.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { concludeLastUpdate } from "./updates.ts";

let shop: TestShop;
let server: Server;
/**
 * Maps a request path to the body served for it; a path without an entry is answered with 404.
 */
const feed = new Map<string, Buffer>();
/** The connection breaks in the middle of this file. */
let cutAddress = "";
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const program = Buffer.from("#!/bin/sh\n".padEnd(200_000, "#"));

beforeAll(async () => {
  shop = await openTestShop();
  technicalLogger.configureRuntimeMetadata({ appVersion: "1.9.0" });
  server = createServer((request, response) => {
    const content = feed.get(request.url ?? "");
    // A request path starts with a slash, so the empty initial value of cutAddress matches no
    // request.
    if (request.url !== cutAddress) return response.writeHead(content ? 200 : 404).end(content);
    // The header promises 300,000 bytes, more than the 200,000 of the program. When the connection
    // is destroyed after the content, the client sees a broken transfer and not a short but
    // complete file.
    response.writeHead(200, { "content-length": 300_000 });
    response.write(content, () => response.destroy());
  });
  // Port 0 lets the system pick a free port, which can be read from the server only once it
  // listens.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  vi.stubEnv("npm_package_config_update_feed", `http://127.0.0.1:${(server.address() as AddressInfo).port}/pos`);
});
beforeEach(() => {
  vi.stubEnv("npm_package_config_update_key", publicKey.export({ format: "der", type: "spki" }).toString("base64"));
  feed.clear();
});
afterAll(async () => {
  server.close();
  await shop.close();
});

/**
 * The signature covers the exact bytes of the description, blanks included. Passing another sha256
 * gives a properly signed description that does not fit the program served beside it.
 */
function publish(version: string, sha256 = createHash("sha256").update(program).digest("hex"), blanks = 0): void {
  const installer = { file: `setup-${version}`, sizeBytes: program.length, sha256 };
  const description = Buffer.from(
    JSON.stringify({ version, installers: { [`${process.platform}-${process.arch}`]: installer } }) +
      " ".repeat(blanks),
  );
  feed.set("/pos/release.json", description);
  // Ed25519 does its own hashing, so the digest algorithm passed to sign is null.
  feed.set("/pos/release.json.sig", Buffer.from(sign(null, description, privateKey).toString("base64")));
  feed.set(`/pos/setup-${version}`, program);
}
const ask = (operation: "getStatus" | "check" | "download" | "install", token = shop.token) =>
  shop.request(`updates:${operation}`, { token });

// The running version is 1.9.0. Compared as text, "1.10.0" would sort before it, so the first case
// shows that the parts are compared as numbers. The last case shows that a pre-release is not
// offered, although 2.0.0 is higher.
test.each([
  ["1.10.0", { state: "AVAILABLE", availableVersion: "1.10.0", error: null }],
  ["1.9.0", { state: "NOT_AVAILABLE", availableVersion: null }],
  ["1.8.12", { state: "NOT_AVAILABLE" }],
  ["2.0.0-beta", { state: "NOT_AVAILABLE" }],
])("a check that finds %s", async (version, expected) => {
  publish(version);
  expect(await ask("check")).toMatchObject(expected);
});

test("a release description without an end is given up", async () => {
  // JSON allows trailing blanks and the signature covers them, so these 2 MiB differ from an
  // acceptable release in size alone.
  publish("2.0.0", undefined, 2 * 1024 * 1024);
  expect(await ask("check")).toMatchObject({ state: "ERROR", error: "La description de la version est illisible." });
});

test("a release description without https or a valid signature is refused", async () => {
  const error = "La description de la version ne vient ni par https ni avec une signature valide.";
  publish("2.0.0");
  // One blank is added after signing. The JSON still parses, so the signature is what gives the
  // change away.
  feed.set("/pos/release.json", Buffer.from(`${feed.get("/pos/release.json")} `));
  expect(await ask("check")).toMatchObject({ state: "ERROR", error });
  publish("2.0.0");
  vi.stubEnv("npm_package_config_update_key", "");
  expect(await ask("check")).toMatchObject({ state: "ERROR", error });
});

test("only the published installer is kept and run", async () => {
  publish("2.0.0", "0".repeat(64));
  await ask("check");
  const changed = { state: "ERROR", error: "L’installateur téléchargé ne correspond pas à la version publiée." };
  expect(await ask("download")).toMatchObject(changed);
  // The failed download left the state at ERROR, and an install requires DOWNLOADED.
  await expect(ask("install")).rejects.toThrow("UPDATE_NOT_DOWNLOADED: ");

  publish("2.0.0");
  await ask("check");
  expect(await ask("download")).toMatchObject({
    state: "DOWNLOADED",
    downloadedVersion: "2.0.0",
    progressPercent: 100,
  });
  const installer = path.join(
    shop.dataDirectory,
    `updates/orvela-pos-2.0.0${process.platform === "win32" ? ".exe" : ""}`,
  );
  expect(readFileSync(installer).equals(program)).toBe(true);
  // The file is changed after its download was verified. The install compares it with the
  // published release once more, so nothing is handed to the desktop; the null below also relies
  // on no earlier test having installed.
  writeFileSync(installer, "#!/bin/sh\nrm -rf /");
  await expect(ask("install")).rejects.toThrow("UPDATE_NOT_DOWNLOADED: ");
  expect(shop.desktop.installer).toBeNull();
});

test("a connection that breaks is reported in the shop's language", async () => {
  publish("2.0.0");
  // Runs even when an expectation fails, so that later tests do not meet a broken connection.
  onTestFinished(() => {
    cutAddress = "";
  });
  cutAddress = "/pos/release.json";
  expect(await ask("check")).toMatchObject({ error: "Le serveur de mises à jour est injoignable." });
  cutAddress = "/pos/setup-2.0.0";
  await ask("check");
  expect(await ask("download")).toMatchObject({ state: "ERROR", error: "Le téléchargement n’avance plus." });
});

test("the next start reports an installer that could not be run, and removes it", async () => {
  publish("2.0.0");
  // No check comes first here: the download takes the release an earlier check found, or looks for
  // one itself.
  await ask("download");
  vi.stubEnv("ORVELA_POS_INSTALLER_FAILURE", "EACCES");
  // Called directly to play the start-up. It also clears the variable, so a further start would
  // not report the same failure again.
  await concludeLastUpdate();
  const error = "L’installateur de la mise à jour n’a pas pu démarrer (EACCES).";
  expect(await ask("getStatus")).toMatchObject({ state: "ERROR", error });
  expect(existsSync(path.join(shop.dataDirectory, "updates"))).toBe(false);
  expect(process.env.ORVELA_POS_INSTALLER_FAILURE).toBeUndefined();
});

test("updates are refused without the permission or a supported installation", async () => {
  // The session may check for updates but lacks settings.updates.read, which the operation demands
  // as well.
  await expect(ask("check", shop.signInWith(["settings.read", "settings.updates.check"]))).rejects.toThrow(
    "FORBIDDEN: ",
  );
  vi.stubEnv("ORVELA_POS_DEV_SERVER", "http://localhost");
  await expect(ask("check")).rejects.toThrow("UPDATES_UNSUPPORTED_IN_DEV: ");
  // The status can still be read where updates are unsupported; only the actions are refused.
  expect(await ask("getStatus")).toMatchObject({ supported: false });
  vi.stubEnv("ORVELA_POS_DEV_SERVER", "");
});

test("installing ends the application in order", async () => {
  publish("2.0.0");
  await ask("download");
  expect(await ask("install")).toEqual({ ok: true });
  // The reply arrives before the application stops, because quitting is put off by a short timer.
  await eventually(() => shop.desktop.stopped);
  expect(existsSync(shop.desktop.installer ?? "")).toBe(true);
});
