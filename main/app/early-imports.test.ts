import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";

// One careless import in a small helper brings hundreds of files with it, and the window opens that much later.
test("the window opens before the schemas, the texts and the shop's subsystems are loaded", () => {
  const script = `
    require("node:module").registerHooks({ load: (url, context, next) => (console.log(url), next(url, context)) });
    import("../desktop/create-desktop.ts").then(() => import("./application.ts"));`;
  const loaded = execFileSync(process.execPath, ["--eval", script], { cwd: import.meta.dirname, encoding: "utf8" });
  expect(loaded).toContain("main/app/application.ts");
  expect(
    loaded.match(/node_modules\/zod\/.*|shared\/translations\/.*|main\/(access|catalog|sales|sync)\/.*/g),
  ).toBeNull();
});
