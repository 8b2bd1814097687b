// `npm run shots`: screenshots of every screen on demonstration data in F CFA, in build/shots. It needs no display.
// npm run shots -- products --touch    one area as a till shows it: 1366 x 728, with the touch keyboard
// npm run shots -- till sign-in-pin --languages=fr,en,pt --sizes=1440x920,1180x760 --products=5000
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync } from "node:fs";
import { availableParallelism } from "node:os";
import path from "node:path";
import openRunDirectory from "../test/run-directory.ts";
import { buildInterfaceIfChanged } from "./build-interface.ts";
import { shootReceipts } from "./shots/receipts.ts";
import { type Area, loadAreas, screenshotFolder } from "./shots/screen.ts";

const options = process.argv.slice(2);
const wanted = options.filter((option) => !option.startsWith("--"));
const areas = await loadAreas(wanted);
// The longest ones first, so that none is left alone at the end.
const waiting = areas.toSorted((one, other) => other.screens.length - one.screens.length);
const failed: string[] = [];
let done = 0;

buildInterfaceIfChanged();
mkdirSync(screenshotFolder, { recursive: true });
const removeRunDirectory = openRunDirectory();
console.log("Taking the pictures: all of them need two minutes, on a busy machine more...");
// Each area has a shop and a browser of its own, which keep two cores busy.
const processes = Array.from({ length: Math.ceil(availableParallelism() / 2) }, shootWaiting);
if (wanted.length === 0 || wanted.includes("receipts")) await shootReceipts(screenshotFolder);
await Promise.all(processes);
removeRunDirectory();
console.log(`The pictures are in ${screenshotFolder}`);
if (failed.length > 0) {
  console.error(`Some are missing: ${failed.join(", ")} failed.`);
  process.exitCode = 1;
}

async function shootWaiting(): Promise<void> {
  for (let area = waiting.shift(); area; area = waiting.shift()) {
    const hasAll = await shootInProcess(area);
    if (!hasAll) failed.push(area.name);
    console.log(`${++done} of ${areas.length} areas: ${area.name}`);
  }
}

async function shootInProcess({ name, screens }: Area): Promise<boolean> {
  const program = path.join(import.meta.dirname, "shots", "area.ts");
  const profile = screens.some(({ when }) => when?.startsWith("training")) ? ["--orvela-pos-training"] : [];
  const child = spawn(process.execPath, [program, name, ...options, ...profile], { stdio: "inherit" });
  const [exitCode] = await once(child, "exit");
  return exitCode === 0;
}
