// `npm start`: runs the application as a shop does.
import { buildInterfaceIfChanged } from "./build-interface.ts";
import { assertDisplay } from "./display.ts";

assertDisplay();
buildInterfaceIfChanged();
await import("../main/start.js");
