// A real conflict for the console, without a second till.
import type { TestShop } from "../shop.ts";
import type { TestCloud } from "./cloud.ts";

/** Another device and this till give a new supplier different contacts. The till must be sharing its suppliers. */
export async function makeSupplierConflict(
  { request, token }: Pick<TestShop, "request" | "token">,
  { store }: TestCloud,
) {
  const supplier = { name: "Brasserie du Port", contactName: "Koffi" };
  const { id: supplierId } = await request("suppliers:create", { token, supplier });
  await request("cloudApi:syncNow", { token });

  const sent = store.journal.findLast(({ eventType }) => eventType === "SUPPLIERS_SNAPSHOT_V1");
  if (!sent) throw new Error("The till has not sent its suppliers.");
  const payload = JSON.parse(JSON.stringify(sent.payload).replace('"Koffi"', '"Mariam"'));
  store.append("other-till", { ...sent, idempotencyKey: `other-till:${supplierId}`, payload });

  await request("suppliers:update", { token, supplierId, supplier: { ...supplier, contactName: "Yao" } });
  await request("cloudApi:syncNow", { token });
  return supplierId;
}
