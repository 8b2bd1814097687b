/*
 * Writes the customers one by one under a running number, from which their code, phone number,
 * joining date and active state follow. The seeded random numbers choose the rest, so a draw added
 * or moved here changes all the draws after it, including those of the parts that run later.
 */
import { formatCustomerCode } from "../../main/catalog/customer-code.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { now } from "../../main/runtime/clock.ts";
import { addDays, dayOf, startOfDay } from "../../shared/days.ts";
import { type Filling, spread } from "./filling.ts";
import { firstNames, lastNames } from "./wares.ts";

/** They all joined in the year before the first sale. Their debts come with the sales. */
export function fillCustomers({ size, store, random }: Filling): void {
  const db = getDatabaseClient();
  const { companyName } = db.get("CompanySettings", { storeId: store.id });
  const scope = { companyName, storeCode: store.code, storeId: store.id };
  const daysAgo = (days: number) => startOfDay(addDays(dayOf(now()), -days));
  // With 60 customers and 30 days of sales, they join about six days apart, from 395 days ago up
  // to 30 days ago. The last one joins exactly at the later end.
  const joinedAt = spread(daysAgo(size.days + 365), daysAgo(size.days), size.customers);
  for (let number = 1; number <= size.customers; number++) {
    // Drawn once per customer, so that salutation, type, company name and email agree with each
    // other.
    const isBusiness = random.happens(0.1);
    const lastName = random.of(lastNames);
    // Every twentieth customer is inactive. Three in ten may buy on credit, up to 5,000,000 cents;
    // the others have a limit of zero.
    db.insert("Customer", {
      storeId: store.id,
      customerCode: formatCustomerCode(number, scope),
      name: `${random.of(firstNames)} ${lastName}`,
      salutation: isBusiness ? "COMPANY" : random.of(["NONE", "MR", "MRS"]),
      customerType: isBusiness ? "BUSINESS" : "INDIVIDUAL",
      companyName: isBusiness ? `Restaurant ${lastName}` : null,
      phone: phoneNumber(number),
      email: isBusiness ? `restaurant${number}@example.com` : null,
      city: "Cotonou",
      district: random.of(["Akpakpa", "Cadjèhoun", "Fidjrossè", "Gbégamey", null]),
      country: "Bénin",
      landmark: random.of(["Face à la pharmacie", "Derrière le marché", null, null]),
      creditLimitCents: random.happens(0.3) ? 5_000_000 : 0,
      loyaltyPoints: random.between(0, 120),
      active: number % 20 !== 0,
      createdAt: joinedAt(number),
      updatedAt: joinedAt(number),
    });
  }
}

/** Different for each customer, as the directory demands: the factor shares no divisor with ten million. */
const phoneNumber = (number: number): string =>
  `019${`${(number * 7_348_217) % 10_000_000}`.padStart(7, "0")}`.replaceAll(/(..)(?=.)/g, "$1 ");
