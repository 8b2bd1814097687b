import { readFileSync } from "node:fs";
import { createDesktop } from "./desktop/create-desktop.ts";
import { setDesktop } from "./desktop/desktop.ts";
import { runApplication } from "./runtime/application.ts";

const { version } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
setDesktop(createDesktop());
await runApplication(version);
process.exit();
