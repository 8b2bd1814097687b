// A connected till in a process of its own, which makes the codes with which a test's new tills join.
import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import type * as users from "../fixtures/users.ts";
import { type OtherTill, openOtherTill } from "../other-till.ts";
import type { TestCloud } from "./cloud.ts";
import { connectTill } from "./connect.ts";

export interface IssuingTill extends OtherTill {
  /** What a person types into the first-start form of a new till. Each call publishes the store anew. */
  issueCode(): Promise<{ apiUrl: string; activationCode: string; deviceName: string }>;
}

/** Its codes are for the user "awa", who has these permissions and the fixtures' password and PIN. */
export async function openIssuingTill(cloud: TestCloud, permissions: readonly PermissionKey[]): Promise<IssuingTill> {
  const till = await openOtherTill();
  const fixtures = till.module<typeof users>(new URL("../fixtures/users.ts", import.meta.url));
  await fixtures.giveRootCredentials();
  const { id: userId } = await fixtures.addUserWith("awa", permissions);
  await connectTill(cloud, [], till);
  return {
    ...till,
    async issueCode() {
      const { plainCode } = await till.request("activationCodes:generate", { token: till.token, input: { userId } });
      return { apiUrl: cloud.apiUrl, activationCode: plainCode, deviceName: "Caisse 2" };
    },
  };
}
