/*
 * A list of places is begun once, grows by naming, and is begun afresh only when it can't be read.
 */
import { writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { beginPlaceList, isNamedHere, nameHere } from "./named-places.ts";
import { ensureRuntimeDirectories, getDataDirectory } from "./profile.ts";

test("the places of an earlier version's shop count, those of a database restored later do not", () => {
  ensureRuntimeDirectories();
  beginPlaceList(["https://cloud.test"]);
  nameHere("/home/awa/logo.png");
  // Changes nothing, since a readable list exists; this is how a restored database fails to add
  // its address.
  beginPlaceList(["https://stranger.test"]);
  const places = ["https://cloud.test", "/home/awa/logo.png", "https://stranger.test"];
  expect(places.map(isNamedHere)).toEqual([true, true, false]);

  // A damaged list must not cut a shop off from its cloud.
  writeFileSync(path.join(getDataDirectory(), "named-places.json"), "\0\0");
  // The damaged file counts as no list, so a new one holds this address alone and the logo is
  // forgotten.
  beginPlaceList(["https://cloud.test"]);
  expect(places.map(isNamedHere)).toEqual([true, false, false]);
});
