// One shop with a cloud of its own, both new for each test of the file.
import { afterEach, beforeEach } from "vitest";
import type { ModuleKey } from "../../shared/cloud/modules.ts";
import { newDataDirectory } from "../setup.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import { startTestCloud, type TestCloud } from "./cloud.ts";
import { connectTill } from "./connect.ts";
import type { CloudDevice } from "./store.ts";

/** `onReady` gets them before each test, when the shop has sent its first-run data. */
export function connectShopForEachTest(
  modules: readonly ModuleKey[],
  onReady: (ready: { shop: TestShop; cloud: TestCloud; device: CloudDevice }) => void,
): void {
  let shop: TestShop;
  let cloud: TestCloud;
  beforeEach(async () => {
    process.env.ORVELA_POS_DATA_DIR = newDataDirectory();
    [shop, cloud] = await Promise.all([openTestShop(), startTestCloud()]);
    const device = await connectTill(cloud, modules);
    await shop.request("cloudApi:syncNow", { token: shop.token });
    cloud.calls.length = 0;
    onReady({ shop, cloud, device });
  });
  afterEach(async () => {
    await cloud.stop();
    await shop.close();
  });
}
