import { readEveryPage } from "../../shell/read-every-page.ts";
import { service } from "../../shell/service.ts";

/** By name, as a person looks for them. The service begins with those that were changed last. */
export async function loadActiveSuppliers(token: string) {
  const suppliers = await readEveryPage(
    (page) => service.suppliers.list({ token, status: "ACTIVE", page, pageSize: 100 }),
    ({ id }) => id,
  );
  return suppliers.toSorted((one, other) => one.name.localeCompare(other.name));
}
