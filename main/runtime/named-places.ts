// The places outside the shop's own folder that people have named on this till: the address of its cloud and the file of
// its logo. The list is in no backup, so a restored database can't add a place to which data go, or from which they come.
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { readJson } from "../../shared/untrusted.ts";
import { durableWriteJson } from "./files.ts";
import { getDataDirectory } from "./profile.ts";

const listPath = () => path.join(getDataDirectory(), "named-places.json");

/** Null if there is no list, or only a damaged one. */
function readPlaces(): unknown[] | null {
  const places = existsSync(listPath()) ? readJson(readFileSync(listPath(), "utf8")) : null;
  return Array.isArray(places) ? places : null;
}

export const isNamedHere = (place: string): boolean => readPlaces()?.includes(place) ?? false;

/** Earlier places stay in the list, since an older backup of this till may still name them. */
export function nameHere(place: string): void {
  if (!isNamedHere(place)) durableWriteJson(listPath(), [...(readPlaces() ?? []), place]);
}

/** Does nothing where there is a list. */
export function beginPlaceList(places: readonly string[]): void {
  if (!readPlaces()) durableWriteJson(listPath(), places);
}
