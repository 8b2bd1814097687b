// Plain JavaScript: types in the first file are taken out anew at each start, which costs 50 ms.
import { readFileSync } from "node:fs";
import { enableCompileCache } from "node:module";
import path from "node:path";

// Without it half of the start would go into reading the same code again. Threads look for it in the environment.
process.env.NODE_COMPILE_CACHE ??= path.join(import.meta.dirname, "..", "build", "code-cache");
enableCompileCache();
const { createDesktop } = await import("./desktop/create-desktop.ts");
const { setDesktop } = await import("./desktop/desktop.ts");
const { getRuntimeTransitionHostRequest } = await import("./app/profile-switch/transition-state.ts");

const desktop = createDesktop();
setDesktop(desktop);
// What keeps it from opening is told when the start needs it.
if (!getRuntimeTransitionHostRequest()) await desktop.openAhead().catch(() => {});
const { runApplication } = await import("./app/application.ts");
const { version } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
await runApplication(version);
process.exit();
