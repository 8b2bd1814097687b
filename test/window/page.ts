// The page of the running test and the ways to use it. Each test opens its own page, which is closed when it ends.
import { readFileSync } from "node:fs";
import type { Browser, Keyboard, Locator, Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import type { Channel } from "../../bridge/types.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { type Answer, answerRequest } from "../../main/runtime/dispatcher.ts";
import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import { addUserWith, giveRootCredentials, pin } from "../fixtures/users.ts";
import {
  type Credentials,
  openBrowser,
  openInterface,
  scanInto,
  sendKeys,
  signInWithPin,
  type WindowSize,
} from "../interface.ts";
import type { TestShop } from "../shop.ts";

/** What a common till screen leaves for the window. */
export const tillSize: WindowSize = { width: 1366, height: 728 };

export interface PageOptions {
  /** A touch screen with the touch keyboard switched on, at `tillSize` unless `size` is given. */
  touch?: boolean;
  size?: WindowSize;
  /** The shop's currency, until the test ends. */
  currency?: string;
}

export interface SignedInPageOptions extends PageOptions {
  /** The route to show, such as "/products". */
  path?: string;
  /** Signs in a new user with only these permissions. The default is the root user, who has them all. */
  permissions?: readonly PermissionKey[];
  /** Signs in a user that the test has added with `addUser`. */
  username?: string;
}

export let page: Page;

type Interceptor = (askService: () => Promise<Answer>) => Promise<Answer>;

let browser: Promise<Browser> | undefined;
let interceptors = new Map<string, Interceptor>();
let uncaughtErrors: string[] = [];
let addedUsers = 0;

/** The helpers below act on this page from now on. An error that it does not catch fails the test. */
export function drive(opened: Page): void {
  const ownErrors: string[] = [];
  const note = (error: Error) => void ownErrors.push(String(error?.stack || error));
  opened.setDefaultTimeout(20_000);
  opened.on("pageerror", note);
  onTestFinished(() => {
    opened.off("pageerror", note);
    expect(ownErrors, "errors that the page did not catch").toEqual([]);
  });
  [page, uncaughtErrors] = [opened, ownErrors];
  typeAsHand(opened.keyboard);
}

/** Gives `type` the pauses of a hand. Keys that follow each other any sooner count as scanned: for those there is `scan`. */
function typeAsHand(keyboard: Keyboard): void {
  const type = keyboard.type.bind(keyboard);
  keyboard.type = (text, options) => type(text, { delay: 130, ...options });
}

/** Shows the sign-in page. Call it in a test or in `beforeEach`. */
export async function openSignedOutPage(shop: TestShop, { touch, size, currency }: PageOptions = {}): Promise<Page> {
  if (touch !== undefined) setTouchKeyboardForTest(touch);
  if (currency) setCurrencyForTest(currency);
  const ownInterceptors = new Map<string, Interceptor>();
  browser ??= openBrowser();
  const opened = await openInterface(await browser, shop.desktop, size ?? (touch ? tillSize : undefined), {
    hasTouch: touch ?? false,
    answer(channel, payload) {
      const askService = () => answerRequest(channel, payload, 1);
      return ownInterceptors.get(channel)?.(askService) ?? askService();
    },
  });
  drive(opened);
  interceptors = ownInterceptors;
  onTestFinished(() => opened.context().close());
  return opened;
}

/** Like `openSignedOutPage`, and signs in through the form. */
export async function openSignedInPage(shop: TestShop, options: SignedInPageOptions = {}): Promise<Page> {
  const root = giveRootCredentials();
  const username = options.username ?? (options.permissions ? addEmployee(options.permissions) : root.username);
  await openSignedOutPage(shop, options);
  await signIn(username);
  if (options.path) await goTo(options.path);
  return page;
}

export async function closeBrowser(): Promise<void> {
  await (await browser)?.close();
  browser = undefined;
}

const addEmployee = (permissions: readonly PermissionKey[]) =>
  addUserWith(`employee-${++addedUsers}`, permissions).username;

function setTouchKeyboardForTest(touchKeyboardEnabled: boolean): void {
  const set = (value: boolean) => getDatabaseClient().update("CompanySettings", {}, { touchKeyboardEnabled: value });
  const before = getDatabaseClient().get("CompanySettings", {}).touchKeyboardEnabled;
  set(touchKeyboardEnabled);
  onTestFinished(() => void set(before));
}

function setCurrencyForTest(code: string): void {
  const set = (currency: string) => {
    getDatabaseClient().update("CompanySettings", {}, { currency });
    getDatabaseClient().update("Store", {}, { currency });
  };
  const before = getDatabaseClient().get("CompanySettings", {}).currency;
  set(code);
  onTestFinished(() => set(before));
}

// Finding things. A name must match exactly; `within` narrows the search to a dialog, a row or a card.

type Scope = Page | Locator;

export const button = (name: string | RegExp, within: Scope = page) =>
  within.getByRole("button", { name, exact: true });
export const field = (name: string | RegExp, within: Scope = page) => within.getByLabel(name, { exact: true });
export const link = (name: string | RegExp, within: Scope = page) => within.getByRole("link", { name, exact: true });
export const checkbox = (name: string | RegExp, within: Scope = page) => within.getByRole("checkbox", { name });
export const heading = (name: string) => page.getByRole("heading", { name });
export const group = (name: string) => page.getByRole("group", { name });
export const region = (name: string) => page.getByRole("region", { name });
export const errorLine = (within: Scope = page) => within.getByRole("alert");
/** What stands beside a list and shows its selected record. */
export const sidePanel = () => page.locator(".split > aside");
export const dialog = (name?: string | RegExp) => page.getByRole("dialog", name ? { name } : {});
export const searchField = (within: Scope = page) => within.getByRole("searchbox");
export const rows = (within: Scope = page) => within.locator("tbody tr");
export const row = (text: string | RegExp, within: Scope = page) => rows(within).filter({ hasText: text });
export const touchKeyboard = () => dialog("Clavier tactile");

/** Whether all four corners of the element can be seen: inside the window and its area, with nothing lying over them. */
export const isUncovered = (target: Locator) =>
  target.evaluate((element) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    const isOwn = (x: number, y: number) => element.contains(element.ownerDocument.elementFromPoint(x, y));
    return [left + 4, right - 4].every((x) => isOwn(x, top + 4) && isOwn(x, bottom - 4));
  });

// Acting and waiting.

export const waitForText = (text: string | RegExp, within: Scope = page) => within.getByText(text).first().waitFor();
export const waitForToast = (text: string | RegExp) => waitForText(text, page.getByRole("status"));
export const goTo = (path: string) => page.evaluate(`location.hash = ${JSON.stringify(path)}`);
export const currentPath = () => page.evaluate<string>("location.hash.slice(1)");

/** Signs in with the PIN of the fixtures. */
export const signIn = (username: string) => signInWithPin(page, { username, pin });

export async function signOut(): Promise<void> {
  await page.locator("[data-sidebar] [aria-haspopup=menu]").click();
  await page.getByRole("menuitem", { name: "Déconnexion" }).click();
}

/** Fills in the fields with these labels, in this order. */
export async function fillIn(values: Record<string, string | number>, within: Scope = page): Promise<void> {
  for (const [label, value] of Object.entries(values)) await field(label, within).fill(String(value));
}

export const approveAs = ({ username, pin }: Credentials) =>
  fillIn({ "Identifiant manager": username, "PIN manager": pin });

/** Presses the button and returns the file that the page saves. */
export async function download(trigger: Locator): Promise<{ name: string; content: Buffer }> {
  const [file] = await Promise.all([page.waitForEvent("download"), trigger.click()]);
  return { name: file.suggestedFilename(), content: readFileSync(await file.path()) };
}

/** Waits until the element contains this text, whatever its blanks and line breaks. */
export const expectText = (target: Locator, text: string) =>
  expect.poll(async () => (await target.innerText()).replaceAll(/\s+/g, " ")).toContain(text);

/** The same for the first card with this label or heading. */
export const expectCard = (title: string, text: string) =>
  expectText(page.locator(".card", { hasText: title }).first(), text);

/** Presses keys of the touch keyboard by their names: `pressKeys(..."250")`, `pressKeys("Maj", "A")`. */
export async function pressKeys(...keys: string[]): Promise<void> {
  for (const key of keys) await button(key, touchKeyboard()).click();
}

/** A double click whose second half hits `replacement`, which the first half has brought up. */
export async function pressTwice(target: Locator, replacement: Locator): Promise<void> {
  await target.click();
  await replacement.hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
}

/** Scans a code into whatever has the focus. */
export const scan = (code: string, end?: "Enter" | "Tab") => scanInto(page, code, end);

/** A hand types these keys, and the other one already pulls the trigger of the scanner. */
export const typeAndScan = (typed: string, code: string) =>
  sendKeys(page, [
    ...[...typed].map((key) => [key, 180] as const),
    ...[...code, "Enter"].map((key, index) => [key, index ? 10 : 150] as const),
  ]);

/** For a test that provokes uncaught errors: returns them, and they no longer fail the test. */
export const takeUncaughtErrors = (): string[] => uncaughtErrors.splice(0);

// A slow or failing service. Each of these applies to the current page only and returns the function that ends it.

/** The service does the work at once, but the page gets the replies only when they are released. */
export function holdReplies(channel: Channel): () => void {
  const released = Promise.withResolvers<void>();
  const stop = intercept(channel, async (askService) => {
    const answer = await askService();
    await released.promise;
    return answer;
  });
  return () => {
    stop();
    released.resolve();
  };
}

/** The request does not reach the service. The page gets this line, such as "FORBIDDEN: Accès refusé." */
export const refuseRequests = (channel: Channel, refusal: string) => intercept(channel, async () => ({ refusal }));

/** The request does not reach the service. The page gets this reply. */
export const fakeReplies = (channel: Channel, reply: unknown) =>
  intercept(channel, async () => ({ reply: JSON.stringify(reply) }));

export function intercept(channel: Channel, interceptor: Interceptor): () => void {
  const ofThisPage = interceptors;
  ofThisPage.set(channel, interceptor);
  return () => void ofThisPage.delete(channel);
}
