// The till under quick hands: real touches with times of their own, as the browser gets them from a screen.
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { button, field, page } from "./page.ts";
import { addProduct, expectTicket, openTill, setUpTillShop } from "./till.ts";

setUpTillShop();

interface Place {
  x: number;
  y: number;
}

async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = (await target.boundingBox()) ?? expect.fail("not on the screen");
  return { x: x + width / 2, y: y + height / 2 };
}

/** Each press as the place, when the finger comes down and when it leaves, in milliseconds. */
async function press(...presses: [place: Place, downMs: number, upMs: number][]) {
  const screen = await page.context().newCDPSession(page);
  const start = Date.now();
  const changes = presses
    .flatMap(([place, downMs, upMs], id) => [
      { type: "touchStart" as const, atMs: downMs, point: { id, ...place } },
      { type: "touchEnd" as const, atMs: upMs, point: { id, ...place } },
    ])
    .toSorted((a, b) => a.atMs - b.atMs);
  const down = new Map<number, Place>();
  for (const { type, atMs, point } of changes) {
    if (type === "touchStart") down.set(point.id, point);
    else down.delete(point.id);
    // The start names all fingers that are down, the end only the one that leaves.
    const touchPoints = type === "touchStart" ? [...down.values()] : [point];
    await screen.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: (start + atMs) / 1000 });
  }
  await screen.detach();
}

test("two hands: every finger that presses counts once, in the order in which they came down", async () => {
  addProduct("Rare", 100, { stockQuantity: 1 });
  await openTill({ touch: true });
  await button("Cartes produits").tap();
  const [rice, oil, rare] = [
    await middleOf(button(/Riz/)),
    await middleOf(button(/Huile/)),
    await middleOf(button(/Rare/)),
  ];
  const beside = { x: 600, y: 700 };
  await press([rice, 0, 110], [oil, 60, 170]);
  await expectTicket("1 Riz", "1 Huile");
  // One hand rests on the screen.
  await press([beside, 0, 3000], [oil, 1000, 1060], [rare, 1200, 1260], [rare, 1400, 1460]);
  await expectTicket("1 Riz", "2 Huile", "1 Rare");

  await button("Fermer").tap();
  await button("Ajuster Huile").tap();
  const more = await middleOf(button("Augmenter la quantité"));
  await press([more, 0, 120], [more, 60, 180], [more, 240, 1500]);
  await expect.poll(() => field("Quantité").inputValue()).toBe("5");
  await button("Appliquer la quantité").tap();

  await button("Cash").tap();
  const [six, seven, five] = [await middleOf(button("6")), await middleOf(button("7")), await middleOf(button("5"))];
  await press([six, 0, 150], [seven, 50, 100], [five, 220, 280]);
  await expect.poll(() => field("Montant reçu").inputValue()).toBe("675");
});
