// The till under quick hands: real touches with times of their own, as the browser gets them from a screen.
import type { Locator } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { insertCustomer } from "../fixtures/customers.ts";
import { addCoupon } from "../fixtures/promotion-form.ts";
import { giveRootCredentials } from "../fixtures/users.ts";
import {
  button,
  dialog,
  fakeReplies,
  field,
  goTo,
  isUncovered,
  openSignedOutPage,
  page,
  row,
  scan,
  signIn,
  tillSize,
  touchKeyboard,
  waitForText,
} from "./page.ts";
import { addProduct, expectTicket, openTill, scanAll, setUpTillShop, shop, tool } from "./till.ts";

setUpTillShop();
// The customer needs a credit limit for the sale on credit below. void keeps the result from
// vitest, which would take a returned function for a teardown.
beforeAll(() => void insertCustomer({ name: "Mireille", creditLimitCents: 10_000_000 }));

interface Place {
  x: number;
  y: number;
}

/**
 * Gives fixed coordinates, which hold only as long as the layout does not move. A target that is
 * not drawn fails the test here instead of being pressed at a wrong place.
 */
async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = (await target.boundingBox()) ?? expect.fail("not on the screen");
  return { x: x + width / 2, y: y + height / 2 };
}

/** Each press as the place, when the finger comes down and when it leaves, in milliseconds. */
async function press(...presses: [place: Place, downMs: number, upMs: number][]) {
  // tap() puts a finger down and lifts it at once, so overlapping fingers need the browser's own
  // protocol, which only Chromium offers.
  const screen = await page.context().newCDPSession(page);
  const start = Date.now();
  // Turns the presses into one list of touches in the order of time. Rice from 0 to 110 and oil
  // from 60 to 170 become rice down, oil down, rice up, oil up. The position in the arguments
  // serves as the id that joins both ends of a press.
  const changes = presses
    .flatMap(([place, downMs, upMs], id) => [
      { type: "touchStart" as const, atMs: downMs, point: { id, ...place } },
      { type: "touchEnd" as const, atMs: upMs, point: { id, ...place } },
    ])
    .toSorted((a, b) => a.atMs - b.atMs);
  // Keeps the fingers in the order in which they came down.
  const down = new Map<number, Place>();
  for (const { type, atMs, point } of changes) {
    if (type === "touchStart") down.set(point.id, point);
    else down.delete(point.id);
    // The start names all fingers that are down, the end only the one that leaves.
    const touchPoints = type === "touchStart" ? [...down.values()] : [point];
    // The touches are sent one after the other without pausing. Their times exist only in the
    // timestamp, which the protocol wants in seconds, so a press of three seconds does not make
    // the test wait that long.
    await screen.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp: (start + atMs) / 1000 });
  }
  await screen.detach();
}

interface Box extends Place {
  width: number;
  height: number;
}

/** From the middle line of one button, where it is pressed, to the edge of another. */
function wayPx(pressed: Box, next: Box): number {
  const y = pressed.y + pressed.height / 2;
  // The finger may come down anywhere from 20 to 80 percent of the width. For a button at x 100
  // that is 100 wide, this is 120 to 180, so a neighbour that starts at 210 is 30 away. Where the
  // two overlap sideways, both differences are negative and 0 is taken.
  const beside = Math.max(
    next.x - pressed.x - 0.8 * pressed.width,
    pressed.x + 0.2 * pressed.width - next.x - next.width,
    0,
  );
  // Joins both directions into one distance: 30 to the side and 40 up or down make 50. Straight
  // above or below, only the height counts.
  return Math.hypot(beside, Math.max(next.y - y, y - next.y - next.height, 0));
}

/** Fails where a button lies under the finger that has pressed the one before: a tap that follows at once is dropped. */
async function pressInTurn(...targets: Locator[]) {
  // Starts empty with each call, so the way from the last button of one call to the first of the
  // next is not measured.
  let last: Box | null = null;
  for (const target of targets) {
    await expect.poll(() => target.isEnabled()).toBe(true);
    // Scrolling comes before measuring, or the box would tell where the button was and not where
    // the finger meets it.
    await target.scrollIntoViewIfNeeded();
    const box: Box = (await target.boundingBox()) ?? expect.fail("not on the screen");
    if (last) expect(wayPx(last, box), String(target)).toBeGreaterThan(20);
    await target.tap();
    // The box is kept from before the tap, because the button may be gone afterwards.
    last = box;
  }
}

/**
 * Looked up at each call, so they belong to the page that is open at that time.
 */
const exactly = () => button("Montant exact");
const received = () => button("Confirmer le montant reçu");
const toPay = () => button(/^Payer/);
const toNext = () => button("Nouvelle vente").last();

test.each([{ width: 1024, height: 600 }, { width: 1180, height: 760 }, tillSize, { width: 1440, height: 920 }])(
  "at $width x $height, no button of a sale lies where the one before was pressed",
  async (size) => {
    await openTill({ touch: true, size });
    const cards = () => button("Cartes produits");
    const article = () => button(/Riz/, dialog("Cartes produits"));
    // Goes on into the next sale, so the way from its last button to the first ones of a new sale
    // is measured too. The article it ends with is the one suspended below.
    await pressInTurn(cards(), article(), button("Cash"), exactly(), received(), toPay(), toNext(), cards(), article());

    await pressInTurn(button("Fermer"), tool("Suspendre"), page.locator("#pos-suspend-cart-button"));
    await button("Suspendre le panier").click();
    await pressInTurn(
      tool(/^En attente/),
      button("Reprendre"),
      button("Cash"),
      exactly(),
      received(),
      toPay(),
      toNext(),
    );

    await scanAll("RIZ");
    await pressInTurn(
      button("Mobile Money"),
      button("MTN MoMo"),
      field("Téléphone de l’acheteur (obligatoire)"),
      button("0"),
    );
    // Tapped directly, because neighbouring keys lie close together and the number repeats some of
    // them, which the distance check would refuse.
    for (const key of "1971122") await button(key).tap();
    await pressInTurn(button("OK"), exactly(), received(), toPay(), toNext());

    await scanAll("RIZ");
    // A hurried double tap must leave the customer panel open for the search that follows.
    await tool("Client").dblclick();
    await field("Recherche clients").fill("Mireille");
    await pressInTurn(
      button(/Mireille/),
      button("Crédit client"),
      exactly(),
      button("Confirmer le versement"),
      toPay(),
    );
    await toNext().click();
  },
);

test("the notice of a failed backup takes no room from the payment panels", async () => {
  await openSignedOutPage(shop, { touch: true, size: tillSize });
  // Set before signing in, so that the answer is ready when the page first asks for it.
  fakeReplies("backup:latestFailure", "Espace disque insuffisant. Libérez de la place, puis réessayez.");
  await signIn(giveRootCredentials().username);
  await waitForText(/Espace disque insuffisant/);
  await goTo("/sales");
  await scanAll("RIZ");
  await button("Cash").tap();
  await expect.poll(() => isUncovered(received())).toBe(true);
});

test("on a low screen the last article and the field in use stay in sight, and the tap after a coupon counts", async () => {
  const coupon = await addCoupon(shop, 100);
  await openTill({ touch: true, size: { width: 1024, height: 600 } });
  await scanAll("RIZ", "HUILE");
  // Measured while nothing is open. The taps further down use this place without looking the
  // button up again, as a hand does that knows where it is.
  const client = await middleOf(tool("Client"));
  await tool("Remises & promos").tap();
  await expect.poll(() => isUncovered(row("Huile"))).toBe(true);
  await field("Code promo").tap();
  await touchKeyboard().waitFor();
  // The field has moved to where "Client" is again once the keys are gone.
  await press([{ x: client.x, y: client.y - 8 }, 0, 60]);
  await scan(coupon);
  // Once the keys and the field are gone, "Client" is back at the place measured above. The very
  // next tap there has to open the customers and must not be dropped because the same spot was
  // touched shortly before.
  await touchKeyboard().waitFor({ state: "detached" });
  await field("Code promo").waitFor({ state: "detached" });
  await press([client, 0, 60]);
  await field("Recherche clients").waitFor();
  await button("+ Nouveau client").tap();
  await field("Email").tap();
  await touchKeyboard().getByText("Email client").waitFor();
  // Checks the whole field with its label, not just the input, so that the keys cover neither.
  await expect.poll(() => isUncovered(page.locator(".field", { has: field("Email") }))).toBe(true);
});

test("two hands: every finger that presses counts once, in the order in which they came down", async () => {
  // One piece in stock, so that a second press on it has nothing left to add.
  addProduct("Rare", 100, { stockQuantity: 1 });
  await openTill({ touch: true });
  await button("Cartes produits").tap();
  // Measured in advance, since a press takes places and can't look for a button while another
  // finger is down.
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
  // Oil counts although another finger rests on the screen. Rare was pressed twice but stays at 1,
  // which is all the stock there is.
  await expectTicket("1 Riz", "2 Huile", "1 Rare");

  await button("Fermer").tap();
  await button("Ajuster Huile").tap();
  const more = await middleOf(button("Augmenter la quantité"));
  // The quantity starts at 2. Two overlapping presses and one long one on the same button add 3,
  // so 5 is expected: a long press counts once like the others.
  await press([more, 0, 120], [more, 60, 180], [more, 240, 1500]);
  await expect.poll(() => field("Quantité").inputValue()).toBe("5");
  await button("Appliquer la quantité").tap();

  await button("Cash").tap();
  const [six, seven, five] = [await middleOf(button("6")), await middleOf(button("7")), await middleOf(button("5"))];
  // The 7 comes down after the 6 but leaves before it. Counting when fingers leave would give 765;
  // counting when they come down gives 675.
  await press([six, 0, 150], [seven, 50, 100], [five, 220, 280]);
  await expect.poll(() => field("Montant reçu").inputValue()).toBe("675");
});
