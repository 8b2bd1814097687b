/*
 * Tries out dialogs, fields and the touch keyboard on a development page that Vite serves to a
 * real browser, with no shop behind it. One server, one browser and one page are shared by all the
 * tests. Before each test, `drive` hands that page to the helpers, and a reload clears what the
 * last test left open or typed. The size of the window and the page's clock are not reset there,
 * so a test that changes either puts it back itself.
 */
import type { Browser, Page } from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { openBrowser } from "../interface.ts";
import { button, dialog, drive, field, heading, isUncovered, page, pressKeys, touchKeyboard } from "./page.ts";

let server: ViteDevServer;
let browser: Browser;
let kit: Page;

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the address is known only after `listen`. Without
  // hot replacement, a file saved meanwhile can't change the page in the middle of a test.
  server = await createServer({ configFile: "vite.config.ts", server: { port: 0, hmr: false }, logLevel: "error" });
  await server.listen();
  browser = await openBrowser();
  kit = await browser.newPage({ viewport: { width: 1440, height: 920 } });
  // Installed before the page is loaded, so that its code finds the replaced timers from the
  // start.
  await kit.clock.install();
  await kit.goto(`${server.resolvedUrls?.local[0]}pages/dev/index.html`);
});
afterAll(async () => {
  // If the setup failed early, either of them may be undefined, hence the question marks.
  await browser?.close();
  await server?.close();
});
beforeEach(async () => {
  // Has to come first, as the helpers and the `page` used below depend on it.
  drive(kit);
  await page.reload();
  await heading("Le kit").waitFor();
});

/**
 * The touch keyboard counts as a dialog too: a form with the keyboard open makes 2, and 0 means
 * that every layer is gone.
 */
const openDialogs = () => page.getByRole("dialog").count();

describe("layers", () => {
  test("one Escape closes one layer, and the focus goes back to what opened it", async () => {
    await button("Formulaire").click();
    await button("Catégorie").click();
    expect(await page.getByText("Boissons").isVisible()).toBe(true);
    await page.keyboard.press("Escape");
    expect(await page.getByText("Boissons").count()).toBe(0);
    await field("Téléphone").click();
    expect(await openDialogs()).toBe(2);
    await page.keyboard.press("Escape");
    // Escape took away the keyboard alone. The form beneath it is still there for the next step.
    expect(await touchKeyboard().count()).toBe(0);
    await dialog("Nouveau client").getByRole("button", { name: "Désactiver" }).click();
    await page.keyboard.press("Escape");
    expect(await dialog("Désactiver le produit").count()).toBe(0);
    expect(await dialog("Nouveau client").count()).toBe(1);
    await page.keyboard.press("Escape");
    expect(await openDialogs()).toBe(0);
    await expect.poll(() => page.locator(":focus").innerText()).toBe("Formulaire");
  });

  test("a dialog at work stays", async () => {
    await button("Occupé").click();
    await page.keyboard.press("Escape");
    // The corner of the window lies outside the dialog, where a press would close one that is not
    // at work.
    await page.mouse.click(5, 5);
    expect(await dialog("Archiver la promotion").count()).toBe(1);
  });

  test("a press that only ends outside does not close a dialog", async () => {
    await button("Question").click();
    const box = await dialog("Désactiver le produit").boundingBox();
    if (!box) throw new Error("The dialog has no place");
    await page.mouse.move(box.x + 20, box.y + 20);
    await page.mouse.down();
    await page.mouse.move(5, 5);
    // When a press begins and ends on different elements, the browser sends the click to an
    // ancestor they share, which may be the backdrop. The place of the click is therefore not
    // enough to tell that someone pressed outside.
    await page.mouse.up();
    expect(await openDialogs()).toBe(1);
    await page.mouse.click(5, 5);
    expect(await openDialogs()).toBe(0);
    // Closing the dialog by a press outside counts as declining its question.
    await expect.poll(() => page.getByRole("status").first().innerText()).toBe("Non");
  });

  test("Tab stays in the dialog", async () => {
    await button("Question").click();
    for (const _ of "1234") await page.keyboard.press("Tab");
    expect(await page.locator("[role=dialog] :focus").count()).toBe(1);
  });

  test("in a small window the keys leave the buttons of a dialog free", async () => {
    await page.setViewportSize({ width: 1180, height: 760 });
    await button("Formulaire").click();
    for (const input of await dialog("Nouveau client").getByRole("textbox").all()) {
      await input.click();
      await touchKeyboard().waitFor();
      // The field must be seen while it is typed in, and the button must be in reach without
      // closing the keyboard first.
      expect([await isUncovered(input), await isUncovered(button("Créer le client"))]).toEqual([true, true]);
    }
    // The reload before the next test would keep the small window.
    await page.setViewportSize({ width: 1440, height: 920 });
  });

  test("a typed confirmation wants the very name", async () => {
    await button("Nom à taper").click();
    const confirm = dialog("Confirmer").getByRole("button", { name: "Confirmer" });
    const states: boolean[] = [];
    // The first differs by a capital and the second by a space at the end. Only the third may
    // enable the button.
    for (const text of ["caissier", "Caissier ", "Caissier"]) {
      await field("Nom du rôle").fill(text);
      states.push(await confirm.isEnabled());
    }
    expect(states).toEqual([false, false, true]);
    await page.keyboard.press("Enter");
    expect(await dialog("Confirmer").count()).toBe(0);
  });
});

test("unsaved changes are not left without a question", async () => {
  const place = page.getByTestId("place");
  const start = await place.innerText();
  await field("Modifications en attente").check();
  const leave = page.getByRole("link", { name: "Aller ailleurs" });
  await leave.click();
  await dialog("Quitter la page").getByRole("button", { name: "Annuler" }).click();
  // The question holds the move back until it is answered, and declining it leaves the address as
  // it was.
  expect(await place.innerText()).toBe(start);
  await leave.click();
  await dialog("Quitter la page").getByRole("button", { name: "Quitter la page" }).click();
  await expect.poll(() => place.innerText()).not.toBe(start);
  await field("Modifications en attente").uncheck();
});

describe("fields", () => {
  test("what is typed stays until the field is left, however the value is tidied", async () => {
    const message = field("Message du reçu");
    await message.fill("");
    // Typed key by key, because tidying at each key would remove the space after "Merci" and join
    // it to the next word.
    await message.pressSequentially("Merci de votre achat. ");
    expect(await message.inputValue()).toBe("Merci de votre achat. ");
    await message.blur();
    expect(await message.inputValue()).toBe("Merci de votre achat.");
  });

  // The digits are day, month and year. A year typed as 27 means 2027, not the year 27, while 1999
  // stays as it is. The time remains 07:42 unless more digits follow: in the third case 0815 goes
  // on into the hours and minutes.
  test.each([
    ["010127", "Tab", "2027-01-01T07:42"],
    ["010127", "Enter", "2027-01-01T07:42"],
    // Where digits need it, Shift is pressed for each of them.
    ["01012Shift0Shift2Shift7", "0815", "2027-01-01T08:15"],
    ["01011999", "Tab", "1999-01-01T07:42"],
  ])("a year typed as %s, and then %s, is the one that is meant", async (date, next, value) => {
    await field("Début").focus();
    // Splits the text into named keys and single digits: "2Shift0" gives 2, Shift and 0, and "Tab"
    // is one press.
    for (const key of `${date}${next}`.match(/[A-Z][a-z]+|\d/g) ?? []) await page.keyboard.press(key);
    expect(await field("Début").inputValue()).toBe(value);
  });

  test("an empty required field stops its form in our own words", async () => {
    await button("Formulaire").click();
    const form = dialog("Nouveau client");
    await form.getByLabel("Nom", { exact: true }).fill("");
    await button("Créer le client").click();
    expect(await form.getByRole("alert").innerText()).toBe("Nom est obligatoire.");
    // The focus returns to the field at fault, so the next letter lands there and takes the
    // message away.
    await form.locator("[aria-invalid]:focus").waitFor();
    await page.keyboard.type("A");
    expect(await form.getByRole("alert").count()).toBe(0);
  });

  test("a late answer is dropped and a failure can be tried again", async () => {
    const search = field("Recherche lente");
    const found = page.getByTestId("found");
    // From here on, time passes only by `runFor`. The clock can't be set back, and an hour ahead
    // is later than anything it has reached.
    await page.clock.pauseAt(Date.now() + 3_600_000);
    // The search for "i" takes 700 ms and finds the oil too. The one for "riz" takes 300 ms.
    await search.fill("i");
    // The search for "i" is then 100 ms old. Its answer is due at 700 ms and the one for "riz" at
    // 400 ms, so the older search ends last.
    await page.clock.runFor(100);
    await search.fill("riz");
    await page.clock.runFor(400);
    await expect.poll(() => found.innerText()).toBe("Riz parfumé 5 kg, Riz brisé 1 kg");
    // Goes well past the 700 ms. The answer for "i" would now be in, and must not replace the
    // newer list.
    await page.clock.runFor(1000);
    await page.clock.resume();
    expect(await found.innerText()).toBe("Riz parfumé 5 kg, Riz brisé 1 kg");
    await search.fill("non");
    await expect.poll(() => page.getByText("Le service n’a pas répondu.").count()).toBe(2);
    // A failed search leaves the last list on display beside its message.
    expect(await found.innerText()).toContain("Riz");
  });
});

describe("touch keyboard", () => {
  // `JSON.stringify` turns the markup into a valid string of the script, with its quotes escaped.
  // The next reload removes what was added.
  const addToPage = (html: string) =>
    page.evaluate(`document.querySelector(".page-head").insertAdjacentHTML("beforeend", ${JSON.stringify(html)})`);

  test("shift is for one letter, and keys write where the caret stands", async () => {
    const text = field("text");
    await text.click();
    await pressKeys("Maj", "A", "B", "C");
    expect(await text.inputValue()).toBe("Abc");
    // The keyboard puts its caret back for a moment, longer than it takes a hand to move it.
    await page.clock.runFor(150);
    await page.keyboard.press("ArrowLeft");
    // Selects the "b" of "Abc". Z replaces it, Supprimer removes the z, and E and F go in at the
    // same place, which makes "Aefc".
    await page.keyboard.press("Shift+ArrowLeft");
    await pressKeys("Z", "Supprimer", "E", "F");
    expect(await text.inputValue()).toBe("Aefc");
  });

  test("the value that stands for nothing gives way, and the greatest length holds", async () => {
    const amount = field("numeric");
    await amount.evaluate((input) => input.setAttribute("data-touch-clear-value", "0"));
    await amount.fill("0");
    // The 5 takes the place of the 0 and does not make "05". Clearing the field brings the 0 back.
    await pressKeys("5", ",", "2");
    expect(await amount.inputValue()).toBe("5,2");
    await pressKeys("Effacer");
    expect(await amount.inputValue()).toBe("0");

    const email = field("email");
    await email.evaluate((input) => input.setAttribute("maxlength", "10"));
    await email.fill("a@boutiq");
    // The text has 8 characters, so only ".c" fits within 10. The browser applies `maxlength` to
    // its user's typing and not to values set by a script, so the keyboard must keep to it itself.
    await pressKeys(".com");
    expect(await email.inputValue()).toBe("a@boutiq.c");
  });

  test("a field for numbers does not lose its value to a comma", async () => {
    await addToPage(`<input type="number" value="12" aria-label="Nombre" data-touch-keyboard="numeric">`);
    await field("Nombre").click();
    // A number field gives an empty value while its text is no valid number, so writing "12,"
    // there could lose the 12.
    await pressKeys(",");
    expect(await field("Nombre").inputValue()).toBe("12");
    await pressKeys("3");
    expect(await field("Nombre").inputValue()).toBe("123");
  });

  test("OK sends the form of a field that asks for it, once", async () => {
    const input = `<input aria-label="PIN" data-touch-keyboard="integer" data-touch-submit-on-close="true">`;
    // Each submission adds a word to the form's title, so a second one would show as
    // "envoyéenvoyé". Returning false keeps the browser from leaving the page.
    await addToPage(`<form onsubmit="title += 'envoyé'; return false">${input}<button></button></form>`);
    await field("PIN").click();
    await touchKeyboard().locator(".key.ok").click();
    expect(await page.locator(".page-head form").getAttribute("title")).toBe("envoyé");
    expect(await openDialogs()).toBe(0);
  });
});
