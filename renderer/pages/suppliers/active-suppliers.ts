import { readEveryPage } from "../../shell/read-every-page.ts";
import { service } from "../../shell/service.ts";

/** By name, as a person looks for them. */
export const loadActiveSuppliers = (token: string) =>
  readEveryPage(
    (page) => service.suppliers.list({ token, status: "ACTIVE", page, pageSize: 100 }),
    ({ id }) => id,
  );
