import { readFileSync } from "node:fs";
import { enableCompileCache } from "node:module";
import path from "node:path";
import { getBaseRuntimeRoot } from "./runtime/profile.ts";

// Without it half of the start would go into reading the same code again.
enableCompileCache(path.join(getBaseRuntimeRoot(), "code-cache"));
const [{ createDesktop }, { setDesktop }, { runApplication }] = await Promise.all([
  import("./desktop/create-desktop.ts"),
  import("./desktop/desktop.ts"),
  import("./runtime/application.ts"),
]);

const { version } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
setDesktop(createDesktop());
await runApplication(version);
process.exit();
