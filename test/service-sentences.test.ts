import { globSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { flatten } from "../shared/translations/text.ts";
import { serviceSentences } from "../shared/translations/texts/service-sentences.ts";

// A sentence that is reworded in the service alone would silently lose its translations.
test("the service still says each sentence that is translated for it", () => {
  const files = globSync("{main,shared}/**/*.ts", { exclude: ["**/*.test.ts", "shared/translations/**"] });
  const code = files.map((file) => readFileSync(file, "utf8")).join();
  const isSaid = (french: string) =>
    code.includes(`${french}"`) ||
    // The service puts this one together.
    (/\{|:$/.test(french) && french.split(/\{\w+\}/).every((part) => code.includes(part.trim())));
  expect(flatten(serviceSentences).filter(([, [french]]) => !isSaid(french))).toEqual([]);
});
