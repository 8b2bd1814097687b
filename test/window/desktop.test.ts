// Tests the desktop alone, with a small page instead of the interface and a stub instead of the service.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { setTimeout } from "node:timers/promises";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { BrowserDesktop } from "../../main/desktop/browser/browser-desktop.ts";
import { readLastLocale } from "../../main/desktop/browser/last-language.ts";
import { saveLastPlace } from "../../main/desktop/browser/last-place.ts";
import { type MainWindow, unknownPrintHead } from "../../main/desktop/desktop.ts";
import { currentSystem, type PrintedDocument, type Printers } from "../../main/desktop/system.ts";
import { getBaseRuntimeRoot } from "../../main/runtime/profile.ts";
import { savedFileEvent } from "../../shared/runtime/saved-file.ts";
import { eventually } from "../eventually.ts";
import { onePixel } from "../fixtures/images.ts";
import { newDataDirectory } from "../setup.ts";
import { startDisplay } from "./display.ts";
import { type Key, plugInKeyboard } from "./keyboard.ts";
import { attachToWindow } from "./running-application.ts";

/**
 * Opens one real `BrowserDesktop` and checks it from two sides: through its own methods, and
 * through a Playwright driver attached to the same window. The tests share that window and the
 * lists that the stubs fill, and they run in order. They change the page as they go, and the test
 * with the objecting page closes the window for good, which the last test relies on. Tests that
 * need a fresh start open another desktop on a window folder of their own. The folder also takes
 * the saved files.
 */
const folder = newDataDirectory();
/**
 * The stub printer adds each document here instead of printing it, so that a test can look at the
 * PDF.
 */
const printed: { printer: string; document: PrintedDocument }[] = [];
const printers: Printers = {
  list: async () => [],
  dialog: { shownBy: "browser", lastJob: async () => 0 },
  defaultPaper: async () => null,
  printHead: async () => unknownPrintHead,
  print: async (printer, document) => {
    printed.push({ printer, document });
    return { sent: true };
  },
};
/**
 * The window folder decides which instance this is. A second desktop on the same folder is a
 * second start of the same application, while another name gives an independent window that
 * `attachToWindow` finds by its folder.
 */
const openDesktop = (windowFolder = "window") =>
  new BrowserDesktop({
    system: { ...currentSystem(), printers, documentsFolder: () => folder, drives: () => [path.join(folder, "stick")] },
    folder: path.join(folder, windowFolder),
    interface: { folder: path.join(folder, "interface") },
    opensDebuggingPort: true,
  });

const desktop = openDesktop();
/**
 * One entry for each call of the page's bridge: the channel, its argument and the number of the
 * page that asked.
 */
const requests: unknown[][] = [];
/**
 * The page numbers that reported ready, one for each load of the interface. This list is not
 * emptied between tests, so its length also counts reloads.
 */
const ready: number[] = [];
let secondStarts = 0;
let window: MainWindow;
let driver: Browser;
let page: Page;

// Registered before the next hook, because the windows need a display to open on.
beforeAll(startDisplay);
beforeAll(async () => {
  mkdirSync(path.join(folder, "interface"));
  // The first script notes whether the bridge exists at that moment, then reports ready. The image
  // has an encoded é in its address, which has to reach the service in that form.
  writeFileSync(
    path.join(folder, "interface", "index.html"),
    `<!doctype html><title>Orvela POS</title>
    <script>globalThis.atFirstScript = typeof orvelaPOS; orvelaPOS.runtime.rendererReady();</script>
    <h1>Bonjour</h1><img src="orvela-pos-image://local/caf%C3%A9.png">`,
  );
  // This saved place differs from the one that `place` gives below. The test of the window's size
  // expects the latter, 1200 by 800 at 40, 60.
  saveLastPlace(path.join(folder, "window"), { x: 0, y: 0, width: 1300, height: 900 });
  expect(await desktop.claimSingleInstance(() => secondStarts++)).toBe(true);
  const html = "<h2>Un instant</h2><script>globalThis.show = (text) => { document.title = text; };</script>";
  const size = { width: 540, height: 360 };
  const transition = await desktop.openTransitionWindow({
    title: "Orvela POS",
    html,
    size,
    background: "#fff",
    purpose: "startup",
  });
  // Calls the function that the page's own script defined. The new title is what the driver reads
  // further down.
  await transition.call("show", "INTERFACE");
  desktop.onInterfaceReady((number) => ready.push(number));
  // Refuses one channel and answers the others with JSON text, so that both outcomes can be seen
  // in the page.
  desktop.answerRequests(async (...request) => {
    requests.push(request);
    return request[0] === "products:get" ? { refusal: "NOT_FOUND: Produit introuvable." } : { reply: '{"ok":true}' };
  });
  // Only the encoded address gets a 200. If the desktop decoded it on the way, the image would be
  // missing.
  desktop.serveImages(async (address) => ({
    status: address === "orvela-pos-image://local/caf%C3%A9.png" ? 200 : 404,
    headers: { "content-type": "image/png" },
    body: onePixel,
  }));
  window = await desktop.openMainWindow({
    title: "Orvela POS",
    icon: "",
    place: () => ({ bounds: { x: 40, y: 60, width: 1200, height: 800 }, minimumSize: { width: 900, height: 600 } }),
  });
  // The interface loads while the transition page still lies over it, and the window is shown only
  // after that page has gone.
  await window.loadInterface();
  await attachDriver();
  // The transition page covers the interface until it is closed.
  const cover = page.frames()[1];
  // Playwright lists the main frame first, so the second frame is the transition page within the
  // same window.
  expect(await cover?.title()).toBe("INTERFACE");
  await transition.close();
  await eventually(() => page.frames().length === 1);
  window.show();
});
/**
 * Tries until the window can be attached to, then replaces both shared variables. It is called
 * again after a crash, so tests must read `page` anew rather than keep an old one.
 */
async function attachDriver() {
  ({ browser: driver, page } = await eventually(() => attachToWindow(path.join(folder, "window"))));
  page.setDefaultTimeout(20_000);
}
afterAll(async () => {
  // The driver is missing when the setup failed early, and the desktop must still be stopped then.
  await driver?.close();
  await desktop.stop();
});
// Empties the array in place, because the stub that answers requests keeps adding to the same one.
beforeEach(() => void requests.splice(0));

test("the page asks the service and sees nothing else of it", async () => {
  // Had the bridge come later than the page's first script, this would be "undefined".
  expect(await page.evaluate("atFirstScript")).toBe("object");
  expect(ready).toEqual([window.page]);
  expect(await page.evaluate("orvelaPOS.products.list({ token: 't', query: 'thé' })")).toEqual({ ok: true });
  // A refusal by the service reaches the page as a rejected promise with the same message.
  await expect(page.evaluate("orvelaPOS.products.get({ token: 't', id: '1' })")).rejects.toThrow(
    "NOT_FOUND: Produit introuvable.",
  );
  // This method takes no argument, so the text must not reach the service: the request below has
  // undefined in its place.
  await page.evaluate("orvelaPOS.backup.status('dropped')");
  expect(requests).toEqual([
    ["products:list", { token: "t", query: "thé" }, window.page],
    ["products:get", { token: "t", id: "1" }, window.page],
    ["backup:status", undefined, window.page],
  ]);
  const added = "Object.getOwnPropertyNames(globalThis).filter((name) => /orvela|^send|^answer/.test(name))";
  expect(await page.evaluate(added)).toEqual(["orvelaPOS"]);
  // The assignment is ignored without an error, since the expression isn't in strict mode. The
  // type stays "function", so a script in the page can't replace the bridge's methods.
  expect(await page.evaluate("orvelaPOS.runtime.getMode = null, typeof orvelaPOS.runtime.getMode")).toBe("function");
});

test("images come from the service", async () => {
  // The stub's picture is one pixel wide. An image that failed to load would have a width of 0.
  expect(await page.evaluate("document.images[0].naturalWidth")).toBe(1);
});

test("frames have no bridge, and the window goes nowhere else", async () => {
  const bridgeInFrame = `new Promise((done) => {
    const frame = document.createElement("iframe");
    frame.src = "/index.html";
    frame.onload = () => done(Object.getOwnPropertyNames(frame.contentWindow).filter((n) => /orvela|^send/.test(n)));
    document.body.append(frame);
  })`;
  // The frame loads the very page that has the bridge in the main window, so an empty list is due
  // to the frame and not to the address.
  expect(await page.evaluate(bridgeInFrame)).toEqual([]);

  const asked: string[] = [];
  window.onAddressAsked((address) => asked.push(address));
  await page.evaluate(`document.body.insertAdjacentHTML("beforeend",
    '<a id="away" href="https://example.org/">x</a><a id="new" href="/help" target="_blank">y</a>')`);
  await page.click("#away");
  await page.click("#new");
  // No window was opened, so the caller gets null, while the address is still passed on.
  expect(await page.evaluate("open('mailto:aide@example.org')")).toBeNull();
  await eventually(() => asked.length === 3);
  // The relative link arrives as a full address on the interface's own host.
  expect(asked).toEqual(["https://example.org/", "https://orvela-pos.local/help", "mailto:aide@example.org"]);
  // The wait starts together with the navigation, so that the failure can't be missed. The `void`
  // keeps the evaluation from returning a value.
  await Promise.all([
    page.waitForEvent("requestfailed"),
    page.evaluate("void (location.href = 'https://example.org/')"),
  ]);
  // The heading is still there, so the refused navigation left the interface in place.
  expect(await page.innerText("h1")).toBe("Bonjour");
  expect(driver.contexts()[0]?.pages()).toHaveLength(1);
});

test("no key leads to the browser's tools and pages, to a reload or back", async () => {
  const keyboard = await plugInKeyboard();
  onTestFinished(keyboard.unplug);
  const shortcuts: Key[][] = [
    ["F5"],
    ["Control", "R"],
    ["Alt", "Left"],
    ["F12"],
    ["Control", "Shift", "I"],
    ["Control", "H"],
    ["Control", "N"],
    ["Shift", "Escape"],
  ];
  // The page's scripts can't hold back any key that is pressed in the frame.
  await page.evaluate(`location.hash = "till";
    document.body.insertAdjacentHTML("beforeend", "<input><iframe sandbox srcdoc='<input>'></iframe>")`);
  window.focus();
  // The same keys are tried in the page and in a sandboxed frame, whose keys the page's own
  // scripts don't see.
  for (const field of [page.locator("input"), page.frameLocator("iframe[sandbox]").locator("input")]) {
    await field.click();
    for (const shortcut of shortcuts) keyboard.press(...shortcut);
    // Typing goes on until an x arrives in the field. This shows that the shortcuts before it have
    // been handled and that the field still exists with the focus. A reload would have removed it.
    const typeInto = () => {
      keyboard.press("X");
      return field.inputValue();
    };
    await expect.poll(typeInto).toContain("x");
  }
  // Setting the hash added a step to the history, so Alt and Left would have led back to the
  // address without it.
  expect(await page.evaluate("location.hash")).toBe("#till");
  const user = await driver.newBrowserCDPSession();
  // The tools do open from the frame, and the service closes them at once.
  const openPages = async () => {
    const { targetInfos } = await user.send("Target.getTargets");
    return targetInfos.filter(({ type }) => type === "page").length;
  };
  // One page is the window itself. The poll allows for tools that are open for a moment.
  await expect.poll(openPages).toBe(1);
});

test("the interface loads again when it asks to, and after a crash by the browser's button or any other way", async () => {
  const keyboard = await plugInKeyboard();
  onTestFinished(keyboard.unplug);
  await page.evaluate("void location.reload()");
  // The first load left one number in the list, so a second one comes from the reload.
  await eventually(() => ready.length === 2);
  for (const way of [["Enter"], ["Control", "Shift", "I"], ["F5"]] satisfies Key[][]) {
    // Emptied so that the loop below ends at the first load after this crash.
    ready.length = 0;
    const session = await page.context().newCDPSession(page);
    // The crashed page can't answer, so the call isn't awaited and its error is dropped. The wait
    // for the event is set up before the event can arrive, as nothing is awaited between the two.
    session.send("Page.crash").catch(() => {});
    await page.waitForEvent("crash");
    // The browser's notice comes a moment after the crash. Whoever sees it presses more than once.
    while (ready.length === 0) {
      // Three presses a second apart from the next three, until the interface reports ready again.
      for (const _ of "123") keyboard.press(...way);
      await setTimeout(1000);
    }
    // Playwright can't use a page object once its page has crashed, so the driver attaches afresh.
    await driver.close();
    await attachDriver();
    expect(await page.innerText("h1")).toBe("Bonjour");
  }
});

test("the window keeps its smallest size and tells its place", async () => {
  expect(window.bounds()).toEqual({ x: 40, y: 60, width: 1200, height: 800 });
  expect(window.workArea()).toEqual({ x: 0, y: 0, width: 1440, height: 920 });
  let moves = 0;
  window.onMoved(() => moves++);
  const user = await page.context().newCDPSession(page);
  const { windowId } = await user.send("Browser.getWindowForTarget");
  // The position can be granted but the size is below the minimum, so 300 by 200 ends as 900 by
  // 600 at 10, 20.
  await user.send("Browser.setWindowBounds", { windowId, bounds: { left: 10, top: 20, width: 300, height: 200 } });
  await eventually(() => moves > 0);
  await eventually(() => page.evaluate("outerWidth === 900 && outerHeight === 600"));
  await expect.poll(() => window.bounds()).toEqual({ x: 10, y: 20, width: 900, height: 600 });
});

test("the user chooses where to save, and is asked before a file is replaced", async () => {
  // The default path points to this file, so saving without a new name brings up the question
  // about replacing it.
  writeFileSync(path.join(folder, "logs.jsonl"), "old");
  const ask = async (defaultPath = path.join(folder, "logs.jsonl")) => {
    // The wait starts before the request, since the dialog opens as a new page of the same
    // browser. The pending choice is returned inside an object: an async function that returned
    // the bare promise would wait for the user's answer.
    const opened = page.context().waitForEvent("page");
    const chosen = desktop.chooseSaveFile({
      title: "Exporter",
      defaultPath,
      fileType: { name: "", extension: "jsonl" },
    });
    const dialog = await opened;
    await dialog.getByLabel("Exporter").waitFor();
    return { chosen, dialog };
  };
  const { chosen, dialog } = await ask();
  await expect.poll(() => dialog.evaluate("[outerWidth, outerHeight]")).toEqual([640, 560]);
  await dialog.getByText("Enregistrer", { exact: true }).click();
  // Refusing to replace the file leads back to the dialog, and the choice stays open.
  await dialog.getByRole("dialog").getByText("Annuler").click();
  await dialog.getByText("Nouveau dossier").click();
  await dialog.getByRole("dialog").getByRole("textbox").fill("support");
  await dialog.getByRole("dialog").getByText("OK").click();
  await dialog.getByRole("button", { name: "support" }).waitFor();
  await dialog.getByLabel("Exporter").fill("avril");
  await dialog.getByText("Enregistrer", { exact: true }).click();
  // The new folder was entered when it was created, and the typed name "avril" got the extension
  // of the file type.
  expect(await chosen).toBe(path.join(folder, "support", "avril.jsonl"));

  const onStick = await ask();
  await onStick.dialog.getByRole("button", { name: path.join(folder, "stick") }).click();
  await onStick.dialog.getByRole("navigation").getByText("stick").waitFor();
  await onStick.dialog.getByText("Enregistrer", { exact: true }).click();
  // A cancelled choice would be null and give "." as its folder, which fails the comparison.
  expect(path.dirname((await onStick.chosen) ?? "")).toBe(path.join(folder, "stick"));

  // A path in the application's own data folder is refused with an explanation. The dialog stays
  // open after it, so closing it gives null.
  const amongData = await ask(path.join(getBaseRuntimeRoot(), "orvela-pos.jsonl"));
  await amongData.dialog.getByText("Enregistrer", { exact: true }).click();
  await amongData.dialog.getByRole("dialog").getByText("garde ses données dans ce dossier").waitFor();
  await amongData.dialog.getByRole("dialog").getByText("OK").click();
  await amongData.dialog.close();
  expect(await amongData.chosen).toBeNull();

  const second = await ask();
  // The window closes before the key is released.
  await second.dialog.keyboard.press("Escape").catch(() => {});
  expect(await second.chosen).toBeNull();
  const third = await ask();
  await third.dialog.close();
  expect(await third.chosen).toBeNull();
});

test("the page learns whether its file could be written", async () => {
  // Clicks a download link and waits for the event about that same address. `address` is a
  // JavaScript expression that runs in the page, which is why a plain address is passed with
  // quotes of its own.
  const save = (address: string) =>
    page.evaluate(`new Promise((done) => {
      addEventListener("${savedFileEvent}", ({ detail }) => done(detail.address === link.href && detail.isWritten), { once: true });
      const link = Object.assign(document.createElement("a"), { download: "stock.csv", href: ${address} });
      link.click();
    })`);
  expect(await save("URL.createObjectURL(new Blob(['Thé;12']))")).toBe(true);
  expect(readFileSync(path.join(folder, "stock.csv"), "utf8")).toBe("Thé;12");
  // No blob exists at this address, so nothing can be written, and the page has to be told so.
  expect(await save("'blob:https://orvela-pos.local/gone'")).toBe(false);
});

test("a receipt is measured and printed on paper of its own length", async () => {
  const sheet = await desktop.openPrintPage();
  await sheet.load(
    "<!doctype html><title>Reçu</title><style>body { margin: 0 }</style><p style='height: 192px; margin: 0'>Café</p>",
  );
  expect(await sheet.run("document.body.getBoundingClientRect().height")).toBe(192);
  // The height matches the measured page: 192 CSS pixels at 96 to the inch are 2 inches, or 50,800
  // microns.
  const paperMicrons = { width: 80_000, height: 50_800 };
  expect(await sheet.print({ printer: "recu", silent: true, paperMicrons })).toEqual({ sent: true });
  await sheet.close();
  // The default is evaluated only when the list is empty, and then fails the test with a clear
  // message.
  const [{ printer, document } = expect.fail("nothing printed")] = printed;
  expect([printer, document.title, document.paperMicrons]).toEqual(["recu", "Reçu", paperMicrons]);
  // Latin-1 turns each byte into one character, so the binary file can be searched as text.
  const pdf = Buffer.from(document.pdf).toString("latin1");
  const [, width, height] = /MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(pdf) ?? [];
  // PDF sizes are in points, 72 to the inch: 80 mm give about 226.8, and the 2 inches of height
  // give 144. With 0 digits, a difference below half a point is accepted.
  expect(Number(width)).toBeCloseTo(226.8, 0);
  expect(Number(height)).toBeCloseTo(144, 0);
  // A single page shows that the receipt didn't spill over onto a second sheet.
  expect(pdf).toContain("/Count 1");
});

test("the browser starts in French, and goes on in the language that the interface showed", async () => {
  const browserLocale = "new Intl.DateTimeFormat().resolvedOptions().locale";
  expect(await page.evaluate(browserLocale)).toBe("fr");
  await page.evaluate("document.documentElement.lang = 'pt'");
  // The page says only "pt", and the desktop stores the full locale for it. The dialog below is
  // already in Portuguese, without a restart.
  await eventually(() => readLastLocale(path.join(folder, "window")) === "pt-PT");
  const opened = page.context().waitForEvent("page");
  const chosen = desktop.chooseSaveFile({
    title: "Exportar",
    defaultPath: path.join(folder, "registo.jsonl"),
    fileType: { name: "", extension: "jsonl" },
  });
  const dialog = await opened;
  await dialog.getByText("Nova pasta").waitFor();
  await dialog.close();
  expect(await chosen).toBeNull();
});

test("a second start notifies the running instance", async () => {
  const second = openDesktop();
  expect(await second.claimSingleInstance(() => {})).toBe(false);
  await second.stop();
  // The first instance hears of the second start through the callback it gave when it claimed its
  // place.
  await eventually(() => secondStarts === 1);
});

test("the message of a failed start takes the place of the interface that is still loading", async () => {
  const failing = openDesktop("failing");
  onTestFinished(() => failing.stop());
  const transition = { html: "", size: { width: 540, height: 360 }, background: "#fff", purpose: "startup" } as const;
  await failing.openTransitionWindow({ title: "Orvela POS", ...transition });
  // Not awaited here, because the promise settles only when the user has dismissed the message.
  const dismissed = failing.showMessage({ title: "Orvela POS", message: "Le démarrage a échoué.", detail: "" });
  const attached = () => attachToWindow(path.join(folder, "failing"));
  await eventually(async () => (await attached()) !== null);
  const message = (await attached())?.page;
  await message?.getByText("Le démarrage a échoué.").waitFor();
  await message?.getByRole("button", { name: "OK" }).click();
  await dismissed;
});

test("the window of a profile switch shows its page without the browser's menus", async () => {
  const switching = openDesktop("switching");
  onTestFinished(() => switching.stop());
  const html = `<!doctype html><title>Formation</title><h2>Un instant</h2>
    <script>globalThis.show = (text) => { document.querySelector("h2").textContent = text; };</script>`;
  const transition = { html, size: { width: 540, height: 360 }, background: "#fff", purpose: "switch" } as const;
  const shown = await switching.openTransitionWindow({ title: "Orvela POS", ...transition });
  const { page: cover } = await eventually(() => attachToWindow(path.join(folder, "switching")));
  await cover.getByText("Un instant").waitFor();
  expect(await cover.title()).toBe("Formation");
  await shown.call("show", "INTERFACE");
  expect(await cover.innerText("h2")).toBe("INTERFACE");
  // `dispatchEvent` returns false when a listener has prevented the default, which here is the
  // browser's context menu.
  expect(await cover.evaluate("dispatchEvent(new Event('contextmenu', { cancelable: true }))")).toBe(false);
});

test("a page that objects holds up its user, and can then close the window", async () => {
  // This listener stops the driver from dismissing dialogs itself, because the service answers them.
  page.on("dialog", () => {});
  // The title is the mark that the listener ran, as the driver can read it while the window stays
  // open.
  await page.evaluate(`void addEventListener("beforeunload", (event) => {
    event.preventDefault();
    document.title = "Objection";
  })`);
  // Chromium heeds a page's objection only after the user has interacted with it, so the click has
  // to come first.
  await page.click("h1");
  const closed = vi.fn();
  desktop.onLastWindowClosed(closed);
  await (await page.context().newCDPSession(page)).send("Page.close");
  await eventually(async () => (await page.title()) === "Objection");
  expect(window.isOpen()).toBe(true);
  // The page closes itself this time, and takes the answer to this call with it, so the error is
  // dropped.
  void page.evaluate("close()").catch(() => {});
  await eventually(() => !window.isOpen());
  expect(closed).toHaveBeenCalled();
});

test("a message is read even when no window is left", async () => {
  // The test before closed the window, so the message has to open one. The detail contains markup
  // that must appear as plain text.
  const read = desktop.showMessage({ title: "Orvela POS", message: "Le démarrage a échoué.", detail: "<b>A & B</b>" });
  const dialog = await eventually(async () => {
    const attached = await attachToWindow(path.join(folder, "window"));
    // Gives null until the text is on the page, which makes `eventually` attach again.
    return (await attached?.page.getByText("<b>A & B</b>").count()) ? attached?.page : null;
  });
  await dialog?.getByRole("button", { name: "OK" }).click();
  await read;
});
