import { formatCustomerCode } from "../../main/catalog/customer-code.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import type { Filling } from "./filling.ts";
import { firstNames, lastNames } from "./wares.ts";

export function fillCustomers({ size, store, random }: Filling): void {
  const db = getDatabaseClient();
  const { companyName } = db.get("CompanySettings", { storeId: store.id });
  const scope = { companyName, storeCode: store.code, storeId: store.id };
  for (let number = 1; number <= size.customers; number++) {
    const isBusiness = random.happens(0.1);
    const name = `${random.of(firstNames)} ${random.of(lastNames)}`;
    db.insert("Customer", {
      storeId: store.id,
      customerCode: formatCustomerCode(number, scope),
      name,
      salutation: random.of(["NONE", "MR", "MRS"]),
      customerType: isBusiness ? "BUSINESS" : "INDIVIDUAL",
      companyName: isBusiness ? `Restaurant ${name.split(" ")[1]}` : null,
      phone: `01 9${random.between(0, 9)} ${[10, 20, 30].map((from) => random.between(from, 99)).join(" ")}`,
      city: "Cotonou",
      district: random.of(["Akpakpa", "Cadjèhoun", "Fidjrossè", "Gbégamey", null]),
      country: "Bénin",
      creditLimitCents: random.happens(0.3) ? 5_000_000 : null,
      loyaltyPoints: random.between(0, 120),
    });
  }
}
