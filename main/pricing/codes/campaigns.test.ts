/*
 * Follows promotion codes through their whole life: drawing and masking, generating a campaign,
 * listing, export, revealing, counting and disabling. Most tests send requests to one shared shop,
 * then look into its database for what a reply does not show, such as audit rows or encrypted
 * text. Where a situation cannot be reached by a request, such as a code that expired long ago,
 * they change the rows directly. Because the database is shared, tests compare counts with an
 * earlier value or clear the campaigns first.
 */
import { rmSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { localIso } from "../../../shared/days.ts";
import { auditRowsOf, withFailingAudit } from "../../../test/fixtures/audit.ts";
import { storeId } from "../../../test/fixtures/products.ts";
import { addPromotion } from "../../../test/fixtures/promotion-form.ts";
import { insertSale } from "../../../test/fixtures/sale-rows.ts";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { getDatabaseClient } from "../../database/client.ts";
import type { GenerateBatchInput } from "./campaign-generation.ts";
import { generatePromotionCodes, maskPromotionCode } from "./code-drawing.ts";
import { findPromotionCodeByHash, hashPromotionCode } from "./code-lookup.ts";
import { getPromotionCodeCipherKeyPath, resetPromotionCodeCipherCache } from "./promotion-code-key.ts";

let shop: TestShop;
let promotionId: string;
beforeAll(async () => {
  shop = await openTestShop();
  // The equals sign and the quotes in the name matter to the CSV test below, where they have to be
  // escaped.
  promotionId = (await addPromotion(shop, { name: '=Le "grand" jour', triggerType: "CODE" })).id;
});
afterAll(() => shop.close());

const expiresAt = "2099-01-01T00:00:00.000Z";
/**
 * A valid campaign of one code; each test overrides just the fields it is about. The two spaces in
 * the name have to become one dash in the file name.
 */
const generate = (changes: Partial<GenerateBatchInput> = {}) =>
  shop.request("promotion-codes:generate-batch", {
    token: shop.token,
    batch: { promotionId, name: "Soldes  Été", quantity: 1, expiresAt, ...changes },
  });
const codesOf = (batchId: string) => shop.request("promotion-codes:list-batch-codes", { token: shop.token, batchId });
const reveal = (codeId = "", token = shop.token) => shop.request("promotion-codes:reveal-code", { token, codeId });

// With several groups the last stays readable and the one before it is hidden. A single group
// keeps its first four characters, so "AB" has nothing to hide.
test.each([
  ["ABCD-EFGH", "****-EFGH"],
  ["SPRING-ABCD-EFGH", "SPRING-****-EFGH"],
  ["ABCDE", "ABCD****"],
  ["AB", "AB"],
  ["--", "****"],
])("%s is masked as %s", (code, masked) => {
  expect(maskPromotionCode(code)).toBe(masked);
});

// Spaces and punctuation are dropped, letters become capitals and the result is cut to 12
// characters. If nothing is left, the dash is left out as well.
test.each([
  ["summer 24!", "SUMMER24-"],
  ["abcdefghijklmnopqrst", "ABCDEFGHIJKL-"],
  ["!?", ""],
])("the prefix %s starts codes with %j", (typed, start) => {
  // Codes are drawn at random, so fifty are checked for each prefix.
  for (const { code } of generatePromotionCodes(50, typed, () => false)) {
    // The allowed characters leave out I, O, 0 and 1.
    expect(code).toMatch(new RegExp(`^${start}[A-HJ-NP-Z2-9]{4}-[A-HJ-NP-Z2-9]{4}$`));
  }
});

test("a code that is stored already is drawn again", () => {
  const asked: string[] = [];
  // `push` returns the new length, so the callback answers "stored already" to the first question
  // alone. Two codes then take three draws, and the first must not be among them.
  const drawn = generatePromotionCodes(2, null, (codeHash) => asked.push(codeHash) === 1);
  expect(drawn.map(({ codeHash }) => codeHash)).toEqual(asked.slice(1));
});

test("the largest campaign is listed in the order of its plain codes, and none of them is stored in the clear", async () => {
  // At 250 codes per transaction this takes 40 transactions, so the order has to hold across them
  // too.
  const { batch, generatedCodes } = await generate({ quantity: 10_000, maxRedemptionsPerCode: 3 });
  expect(batch).toMatchObject({ status: "ACTIVE", quantityGenerated: 10_000, remainingCount: 10_000, prefix: null });
  const listed = await codesOf(batch.id);
  // The list has no plain codes, so the masks are compared. As two codes may share a mask, the
  // last one is also revealed below to confirm its place.
  expect(listed.map(({ codeMasked }) => codeMasked)).toEqual(generatedCodes.map(({ codeMasked }) => codeMasked));
  const last = listed.at(-1);
  expect(last).toMatchObject({ recoverable: true, status: "ACTIVE", expiresAt, maxRedemptions: 3, redeemedCount: 0 });

  const { id, code } = await reveal(last?.id);
  expect(code).toBe(generatedCodes.at(-1)?.code);
  // Found from lower-case input too, so a code may be typed in either case.
  expect(findPromotionCodeByHash(storeId(), hashPromotionCode(code.toLowerCase()))?.id).toBe(id);
  expect(auditRowsOf(id)).toMatchObject([
    { action: "promotionCodes.revealed", metadata: { codeMasked: last?.codeMasked } },
  ]);
  // Neither the stored row nor the audit rows may contain the plain code, even after it was
  // revealed.
  expect(JSON.stringify([getDatabaseClient().get("PromotionCode", { id }), auditRowsOf(id)])).not.toContain(code);
  getDatabaseClient().delete("PromotionCodeBatch", { id: batch.id });
});

test("a campaign that is refused or fails leaves nothing behind", async () => {
  const automatic = await addPromotion(shop);
  const before = getDatabaseClient().count("PromotionCodeBatch");
  // Several cases sit right at a limit: a prefix of 25 characters where 24 are allowed, a start
  // equal to the expiry, and 10,001 codes where 10,000 are allowed.
  for (const [changes, refusal] of [
    [{ prefix: "A".repeat(25) }, "VALIDATION_ERROR: "],
    [
      { expiresAt: "2020-01-01T00:00:00.000Z" },
      "PROMOTION_CODE_EXPIRY_INVALID: La date d’expiration doit être dans le futur.",
    ],
    [{ startsAt: expiresAt }, "PROMOTION_CODE_EXPIRY_INVALID: La date d’expiration doit être postérieure au début."],
    [{ promotionId: "none" }, "NOT_FOUND: Promotion introuvable."],
    [{ promotionId: automatic.id }, "PROMOTION_TRIGGER_INVALID: "],
    [{ quantity: 10_001 }, "PROMOTION_CODE_QUANTITY_LIMIT: "],
  ] as const) {
    await expect(generate(changes)).rejects.toThrow(refusal);
  }
  // The audit row is written after all 600 codes are stored, so this failure comes at the latest
  // point and the campaign has to be deleted again.
  await withFailingAudit(() => expect(generate({ quantity: 600 })).rejects.toThrow("INTERNAL_ERROR"));
  expect(getDatabaseClient().count("PromotionCodeBatch")).toBe(before);
});

test("other requests are answered during a generation, and see a draft", async () => {
  // Not awaited, and above 250 codes, because the generation yields to other requests between two
  // transactions. A smaller campaign would be finished without a pause.
  const generation = generate({ name: "En cours", quantity: 600 });
  await shop.request("taxes:listRates", { token: shop.token });
  expect(getDatabaseClient().get("PromotionCodeBatch", { name: "En cours" }).status).toBe("DRAFT");
  // The count grows with each transaction: 250 + 250 + 100.
  expect((await generation).batch).toMatchObject({ status: "ACTIVE", quantityGenerated: 600 });
});

test("only the generation's file holds plain codes, and no cell is a formula", async () => {
  const { batch, generatedCodes, csvFileName, csvContent } = await generate({ prefix: "été" });
  // The expected file, with or without the plain code. The apostrophe before the equals sign keeps
  // a spreadsheet from reading the name as a formula, and quotes inside a cell are doubled.
  const csv = (code = "") =>
    "code,codeMasked,promotionName,batchName,expiresAt,maxRedemptions\n" +
    `"${code}","${generatedCodes[0]?.codeMasked}","'=Le ""grand"" jour","Soldes  Été","${localIso(new Date(expiresAt))}","1"`;
  expect([batch.prefix, csvFileName, csvContent]).toEqual(["été", "soldes-été.csv", csv(generatedCodes[0]?.code)]);
  const exportAs = (token: string) => shop.request("promotion-codes:export-batch-csv", { token, batchId: batch.id });
  // A later export has the same lines with an empty first cell, even for somebody who may reveal
  // single codes.
  expect(await exportAs(shop.signInWith(["reports.export"]))).toEqual({
    fileName: csvFileName,
    content: csv(),
    includesPlainCodes: false,
  });
  await expect(exportAs(shop.signInWith(["promotions.read"]))).rejects.toThrow("FORBIDDEN: ");
});

test("a campaign that outlives its promotion works, and says so everywhere, until the promotion ends", async () => {
  const endsAt = "2098-06-30T21:59:00.000Z";
  const short = await addPromotion(shop, { triggerType: "CODE", endsAt });
  const { batch, generatedCodes, csvContent } = await generate({ promotionId: short.id });
  const lines = await codesOf(batch.id);
  const payload = { token: shop.token, batchId: batch.id };
  const { content } = await shop.request("promotion-codes:export-batch-csv", payload);
  // Four replies show an expiry: the campaign, its one generated code, the same code in the list
  // and the revealed code. Each must give the promotion's end, not the later date that was asked
  // for.
  const replies = [batch, ...generatedCodes, ...lines, await reveal(lines[0]?.id)];
  expect(replies.map((reply) => reply.expiresAt)).toEqual(Array(4).fill(endsAt));
  for (const csv of [csvContent, content]) expect(csv).toContain(`"${localIso(new Date(endsAt))}"`);

  const activeCodes = async () => (await shop.request("promotion-codes:list-batches", payload)).stats.activeCodes;
  const before = await activeCodes();
  // Only the promotion changes; the code's own row still says 2099. It must count as expired all
  // the same, which leaves 1 - 0 - 1 = 0 remaining.
  getDatabaseClient().updateOne("Promotion", { id: short.id }, { endsAt: new Date(2020, 1) });
  expect(await activeCodes()).toBe(before - 1);
  expect(await shop.request("promotion-codes:get-batch", payload)).toMatchObject({
    expiredCount: 1,
    remainingCount: 0,
  });
});

test("used, expired and remaining codes are counted, with what they took off", async () => {
  const db = getDatabaseClient();
  // The statistics cover the whole store, so campaigns of earlier tests would add to them.
  db.delete("PromotionCodeBatch", {});
  const { batch } = await generate({ quantity: 6, maxRedemptionsPerCode: 5 });
  const [spent = "", usedAndExpired = "", disabled = ""] = (await codesOf(batch.id)).map(({ id }) => id);
  const past = new Date(0);
  // Used up before it expired, so it counts as used but not as expired.
  db.updateOne("PromotionCode", { id: spent }, { status: "REDEEMED", redeemedCount: 5, expiresAt: past });
  // Used two of five times and then expired, so it counts as both.
  db.updateOne("PromotionCode", { id: usedAndExpired }, { redeemedCount: 2, expiresAt: past });
  await shop.request("promotion-codes:disable-code", { token: shop.token, codeId: disabled });
  const [sale, cancelled] = [insertSale(), insertSale({ status: "CANCELLED" })];
  for (const [{ id: saleId, userId: cashierUserId }, discountAmountCents] of [
    [sale, 150],
    [sale, 200],
    [cancelled, 400],
  ] as const) {
    const links = {
      promotionCodeId: spent,
      promotionId,
      batchId: batch.id,
      saleId,
      cashierUserId,
    };
    db.insert("PromotionCodeRedemption", { ...links, discountAmountCents });
  }
  // Remaining is 6 - 2 used - 1 expired = 3. The discount is 150 + 200 = 350, without the 400 of
  // the cancelled sale. Three codes are active, since one is used up, one has expired and one is
  // disabled.
  expect(await shop.request("promotion-codes:list-batches", { token: shop.token })).toMatchObject({
    items: [{ usedCount: 2, expiredCount: 1, remainingCount: 3, totalDiscountCents: 350 }],
    stats: { activeCodes: 3, usedCodes: 2 },
  });
});

test("a campaign or a code changes its status together with the audit row", async () => {
  const { id: batchId } = (await generate()).batch;
  const [code] = await codesOf(batchId);
  const payload = { token: shop.token, batchId, codeId: code?.id ?? "" };
  // With the audit failing, both changes must be rolled back, so the campaign and its code are
  // still active afterwards.
  await withFailingAudit(async () => {
    await expect(shop.request("promotion-codes:archive-batch", payload)).rejects.toThrow("INTERNAL_ERROR");
    await expect(shop.request("promotion-codes:disable-code", payload)).rejects.toThrow("INTERNAL_ERROR");
  });
  expect([await shop.request("promotion-codes:get-batch", payload), ...(await codesOf(batchId))]).toMatchObject([
    { status: "ACTIVE" },
    { status: "ACTIVE" },
  ]);

  await shop.request("promotion-codes:archive-batch", payload);
  // Pausing an archived campaign changes its status but keeps the time at which it was archived.
  expect(await shop.request("promotion-codes:pause-batch", payload)).toMatchObject({
    status: "PAUSED",
    archivedAt: expect.any(String),
  });
  // The refused attempt to archive has left no row, so the successful one appears once.
  expect(auditRowsOf(batchId).map(({ action }) => action)).toEqual([
    "promotionCodes.batchGenerated",
    "promotionCodes.batchArchived",
    "promotionCodes.batchPaused",
  ]);
  await expect(shop.request("promotion-codes:get-batch", { ...payload, batchId: "none" })).rejects.toThrow(
    "NOT_FOUND: Campagne promo introuvable.",
  );
  // Unlike the request for a campaign, the list of its codes answers an unknown id with an empty
  // list.
  expect(await codesOf("none")).toEqual([]);
});

test("a code is revealed only to those who may export, and only when it can be verified", async () => {
  const db = getDatabaseClient();
  const { batch } = await generate({ quantity: 3 });
  const [own = "", synced = "", swapped = ""] = (await codesOf(batch.id)).map(({ id }) => id);
  await expect(reveal(own, shop.signInWith(["promotions.read", "promotions.create"]))).rejects.toThrow("FORBIDDEN: ");
  // Brings about the state of a code from another till, which comes without its encrypted text.
  db.updateOne("PromotionCode", { id: synced }, { codeEncrypted: null });
  await expect(reveal(synced)).rejects.toThrow("PROMOTION_CODE_NOT_RECOVERABLE: ");
  // This text decrypts without error, but to another code, so only the comparison with the lookup
  // key can catch it.
  db.updateOne("PromotionCode", { id: swapped }, { codeEncrypted: db.get("PromotionCode", { id: own }).codeEncrypted });
  await expect(reveal(swapped)).rejects.toThrow("PROMOTION_CODE_REVEAL_FAILED: Impossible de vérifier ce code promo.");
  rmSync(getPromotionCodeCipherKeyPath());
  // The key is also kept in memory; without this reset the removed file would go unnoticed.
  // Nothing encrypted with that key can be revealed from here on, so this step has to come last.
  resetPromotionCodeCipherCache();
  await expect(reveal(own)).rejects.toThrow("PROMOTION_CODE_REVEAL_FAILED: Impossible de récupérer ce code promo.");
  // None of the refused attempts may be recorded as a reveal.
  expect(auditRowsOf(own)).toEqual([]);
});
