/*
 * Checks the guidance chosen for an event and the sentences that sum up a conflict. Both run as
 * plain functions on small hand-made records, the second with the real French translations.
 */
import { expect, test } from "vitest";
import { alikeMessages, decidedMessages } from "../../../../shared/cloud/messages.ts";
import { type Translate, translate } from "../../../../shared/translations/index.ts";
import { differenceLines } from "./conflict-explanation.ts";
import { guidance } from "./journey.ts";

// Neither field wins throughout: CONFLICT outranks its AUTH class, while a DEPENDENCY class
// outranks BLOCKED_PROTOCOL. For SUPERSEDED the last error picks between the four answers.
test.each<[string, string | null, string, string?]>([
  ["APPLIED", "REVIEW", "review"],
  ["CONFLICT", "AUTH", "conflict"],
  ["BLOCKED_PROTOCOL", "DEPENDENCY", "dependency"],
  ["BLOCKED_PROTOCOL", null, "protocol"],
  ["FAILED", "TRANSIENT", "transient"],
  ["FAILED", "NETWORK", "inspect"],
  ["PENDING", "LOCAL_CHANGES", "waiting"],
  ["SUPERSEDED", null, "superseded"],
  ["SUPERSEDED", null, "decided", decidedMessages.dropped],
  ["SUPERSEDED", null, "merged", decidedMessages.merged],
  ["SUPERSEDED", null, "alike", alikeMessages.act],
  ["SYNCED", null, "complete"],
])(
  "an event that is %s with the failure class %s gets the guidance %s",
  (status, failureClass, key, lastError = "") => {
    expect(guidance({ status, failureClass, lastError })).toBe(key);
  },
);

test("a conflict gives the full counts, the names that it has, and how many it leaves out", () => {
  const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);
  const differences = [
    { kind: "LOCAL_ONLY", name: "Riz" },
    { kind: "CHANGED", name: "Sucre" },
    { kind: "CHANGED", name: null, entityType: "DEFAULT_TAX_CATEGORY" },
    { kind: "LOCAL_ONLY", name: null },
  ];
  // The counts add up, 12 + 0 + 2 = 14, but only four differences are listed, which leaves 10 for
  // the closing sentence. The zero count must produce no sentence.
  const comparison = {
    available: true,
    differenceCount: 14,
    localOnlyCount: 12,
    remoteOnlyCount: 0,
    changedCount: 2,
    differences,
  };
  expect(differenceLines(comparison as Parameters<typeof differenceLines>[0], t)).toEqual([
    "Présent uniquement sur ce poste (12) : Riz, Élément sans nom.",
    "Différent sur ce poste et dans le Cloud (2) : Sucre, Catégorie fiscale par défaut.",
    "10 autre(s) différence(s) ne sont pas affichée(s).",
  ]);
});
