// `npm start`: the application as the shop uses it.
import { buildInterfaceIfChanged } from "./build-interface.ts";
import { assertDisplay } from "./display.ts";

assertDisplay();
buildInterfaceIfChanged();
await import("../main/start.js");
