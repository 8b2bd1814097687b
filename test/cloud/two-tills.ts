// Two tills that share a cloud of their own for all tests of a file.
import { afterAll, beforeAll, expect } from "vitest";
import { type DatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import type { ModuleKey } from "../../shared/cloud/modules.ts";
import { openOtherTill } from "../other-till.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import { startTestCloud, type TestCloud } from "./cloud.ts";
import { connectTill } from "./connect.ts";

export type Till = Pick<TestShop, "request" | "token"> & { database: DatabaseClient };

interface TwoTills {
  /** The shop of this process. */
  a: Till;
  b: Till;
  cloud: TestCloud;
  /** Syncs both until neither has anything to send or receive, and fails if they never come to rest. */
  settle(): Promise<void>;
}

export const syncTill = ({ request, token }: Till) => request("cloudApi:syncNow", { token });

/** `onReady` gets them connected, before either has synced. */
export function connectTwoTills(modules: readonly ModuleKey[], onReady: (tills: TwoTills) => Promise<void>): void {
  let close: () => Promise<unknown>;
  beforeAll(async () => {
    const [shop, b, cloud] = await Promise.all([openTestShop(), openOtherTill(), startTestCloud()]);
    close = () => Promise.all([shop.close(), b.close(), cloud.stop()]);
    await connectTill(cloud, modules);
    await connectTill(cloud, modules, b);
    const a = { ...shop, database: getDatabaseClient() };
    await onReady({ a, b, cloud, settle: () => settle([a, b]) });
  }, 60_000);
  afterAll(() => close());
}

export async function settle(tills: readonly Till[], roundsLeft = 5): Promise<void> {
  const results = [];
  for (const till of tills) results.push(await syncTill(till));
  if (results.every(({ skipped }) => skipped)) return;
  if (roundsLeft === 0) expect.fail(`The tills do not come to rest: ${results.map(({ message }) => message)}`);
  await settle(tills, roundsLeft - 1);
}
