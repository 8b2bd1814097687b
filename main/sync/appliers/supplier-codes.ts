// Every till counts its suppliers from F001, so a code alone does not tell that two of them are the same.
import { getDatabaseClient } from "../../database/client.ts";
import { mappedLocalId } from "../identity/entity-map.ts";
import { idSuffix } from "./row-writing.ts";

interface Supplier {
  id: string;
  supplierCode: string;
  name: string;
}

const comparable = (name: string) => name.trim().toLowerCase();

const withSuffix = (supplierCode: string, id: string) => `${supplierCode}-${idSuffix(id)}`;

/**
 * The local id and the code under which a received supplier is written. An unknown one is the local supplier with its
 * code only if their names agree. Of two different suppliers with one code, the later id gets a suffix, even if it is
 * the local one: every till then arrives at the same codes, in whatever order it meets the two.
 */
export function placeReceivedSupplier(storeId: string, received: Supplier): Omit<Supplier, "name"> {
  const db = getDatabaseClient();
  const { supplierCode } = received;
  const holder = db.one("Supplier", { storeId, supplierCode });
  const namesake = holder && comparable(holder.name) === comparable(received.name) ? holder : null;
  const knownId = mappedLocalId("Supplier", received.id) ?? db.one("Supplier", { id: received.id })?.id;
  const id = knownId ?? namesake?.id ?? received.id;
  if (!holder || holder.id === id) return { id, supplierCode };
  if (id > holder.id) return { id, supplierCode: withSuffix(supplierCode, id) };
  db.update("Supplier", { id: holder.id }, { supplierCode: withSuffix(supplierCode, holder.id) });
  return { id, supplierCode };
}
