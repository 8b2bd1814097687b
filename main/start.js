// This file is plain JavaScript because stripping types from the entry file is not cached and costs 50 ms.
import { readFileSync } from "node:fs";
import { enableCompileCache, registerHooks } from "node:module";
import path from "node:path";

// The compile cache halves the start-up time. Worker threads find it through the environment.
process.env.NODE_COMPILE_CACHE ??= path.join(import.meta.dirname, "..", "build", "code-cache");
enableCompileCache();

// Our own imports name their file exactly. Node would spend a quarter of a second asking the disk about each of them.
registerHooks({
  resolve: (specifier, context, next) =>
    specifier.startsWith(".") && specifier.endsWith(".ts")
      ? { url: new URL(specifier, context.parentURL).href, format: "module-typescript", shortCircuit: true }
      : next(specifier, context),
});

const { createDesktop } = await import("./desktop/create-desktop.ts");
const { setDesktop } = await import("./desktop/desktop.ts");
const { getRuntimeTransitionHostRequest } = await import("./app/profile-switch/transition-state.ts");

const desktop = createDesktop();
setDesktop(desktop);
// If the window cannot open, the failure is reported later, when start-up needs it.
if (!getRuntimeTransitionHostRequest()) await desktop.openAhead().catch(() => {});
const { runApplication } = await import("./app/application.ts");
const { version } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
await runApplication(version);
process.exit();
