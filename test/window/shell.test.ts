// Signing in and the frame around every page, end to end.
import { readFileSync } from "node:fs";
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { transitionHtml } from "../../main/app/profile-switch/transition-page.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { technicalLogger } from "../../main/runtime/technical-log.ts";
import { addUser, password, pin } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  currentPath,
  dialog,
  errorLine,
  fakeReplies,
  field,
  goTo,
  heading,
  isUncovered,
  link,
  openSignedOutPage,
  page,
  pressKeys,
  refuseRequests,
  scan,
  signIn,
  takeUncaughtErrors,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop serves all tests of the file, so rows that one test writes are there for the next. A
 * test that moves the shop's time has to put it back with setTime(null), or later tests would
 * start hours ahead.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());
// Each test starts signed out on a fresh page. Touch is on because some tests use tap(), which
// Playwright refuses in a context without touch.
beforeEach(async () => {
  await openSignedOutPage(shop, { touch: true });
});

const lockCard = () => dialog("Caisse verrouillée");
/**
 * Stands in for the browser or the app announcing something. The event bubbles, so listeners on
 * window hear it as well as those on document. The name is pasted into the script as it is and
 * must not contain quotes.
 */
const tellPage = (event: string) => page.evaluate(`document.dispatchEvent(new Event("${event}", { bubbles: true }))`);

// The form is sent with three mistakes at once, and they are reported one per attempt: first the
// password of five characters, then the PIN of two digits, then the confirmation. Each step
// repairs just the mistake that was named, so a change in the order of the checks breaks this
// test.
test("a new shop gets its administrator, who signs in with a finger", async () => {
  await button("English").click();
  await button("Create a new shop").waitFor();
  await button("Français").click();
  await button("Créer un nouveau magasin").click();
  await field("Nom complet").fill("Awa Kossou");
  await field("Utilisateur").fill("awa");
  await field("Mot de passe").fill("court");
  // Differs from the password by one trailing space, so the mismatch expected further down would
  // never appear if the form trimmed what is typed.
  await field("Confirmation du mot de passe").fill(`${password} `);
  await field("PIN optionnel").fill("12");
  await button("Créer le Super Admin").click();
  await page.getByRole("alert").getByText("Au moins 8 caractères.").waitFor();
  await field("Mot de passe").fill(password);
  await button("Créer le Super Admin").click();
  await page.getByRole("alert").getByText("Le PIN doit contenir uniquement 4 à 12 chiffres.").waitFor();
  await field("PIN optionnel").fill(pin);
  await button("Créer le Super Admin").click();
  const refusalAtField = page.getByText("La confirmation du mot de passe ne correspond pas.");
  await refusalAtField.waitFor();
  // A message in the page can still lie behind something else, so being found is not enough here.
  await expect.poll(() => isUncovered(refusalAtField)).toBe(true);
  await field("Confirmation du mot de passe").fill(password);
  await button("Créer le Super Admin").click();

  await field("PIN").click();
  // The name of the account just created is already filled in, which is why only the PIN is typed
  // next.
  expect(await field("Utilisateur").inputValue()).toBe("awa");
  await pressKeys(..."9999");
  await button("Connexion PIN").click();
  await errorLine().waitFor();
  expect(await field("PIN").inputValue()).toBe("");
  const refusal = await errorLine().innerText();
  // The refusal has emptied the PIN field. Pressing again with nothing in it must leave the first
  // message standing instead of replacing it with one about empty fields.
  await button("Connexion PIN").press("Enter");
  expect(await errorLine().innerText()).toBe(refusal);
  await button("Mot de passe").click();
  // Wrong only by its case. This needs a fixture password with at least one lower-case letter, or
  // the sign-in would succeed.
  await field("Mot de passe").fill(password.toUpperCase());
  await button("Connexion").click();
  await errorLine().waitFor();
  expect(await field("Mot de passe").inputValue()).toBe("");
  await button("PIN rapide").click();
  await field("PIN").fill(pin);
  await button("Connexion PIN").click();
  await page.getByText("Awa Kossou").waitFor();
});

describe("in a shop that has its people", () => {
  beforeAll(() => {
    const db = getDatabaseClient();
    // When the sign-up test did not run, for example because only this block was selected, no user
    // is called awa yet. The root administrator then takes that name, so the block does not depend
    // on the test above.
    if (!db.one("User", { username: "awa" })) db.update("User", { isRootSuperAdmin: true }, { username: "awa" });
    const { passwordHash, pinHash } = addUser("moussa");
    // The hashes made for moussa are copied to awa, so the password and the PIN of the fixtures
    // open both accounts.
    db.update("User", { username: "awa" }, { passwordHash, pinHash });
  });

  test("whoever may do little sees little and is refused the rest", async () => {
    // Asked for before signing in, so the address has to survive the sign-in for the refusal to
    // appear.
    await goTo("/settings");
    await signIn("moussa");
    await heading("Accès refusé").waitFor();
    // count() does not wait. It proves something only because the heading above shows that the
    // page is already drawn.
    expect(await link("Paramètres").count()).toBe(0);
    expect(await link("Fournisseurs").count()).toBe(0);
    await goTo("/sales/42");
    await expect.poll(currentPath).toBe("/sales/history/42");
    for (const path of ["/nowhere", "/training"]) {
      await goTo(path);
      await expect.poll(currentPath).toBe("/");
    }
  });

  test("whoever is not let in reads what to do next", async () => {
    const { username } = addUser("nadia");
    // With four failures stored, one more wrong PIN reaches the limit of five. The empty attempt
    // names no user and so can't count against nadia. "0000" is the fifth failure and is still
    // answered as a plain wrong PIN, and then even the right PIN is refused because the account is
    // locked.
    getDatabaseClient().update("User", { username }, { failedPinAttempts: 4 });
    const tryPin = async (typed: string, advice: string) => {
      await field("PIN").fill(typed);
      await button("Connexion PIN").click();
      await waitForText(advice, errorLine());
    };
    const topOfButton = async () => (await button("Connexion PIN").boundingBox())?.y ?? 0;
    // Measured before any message shows, so the comparison at the end covers the room that the
    // messages take.
    const topBefore = await topOfButton();
    await tryPin("", "Remplissez les deux champs");
    await field("Utilisateur").fill(username);
    await tryPin("0000", "PIN invalide. Vérifiez aussi l’utilisateur.");
    await tryPin(pin, "PIN temporairement verrouillé. Une connexion avec votre mot de passe le déverrouille.");
    // Whoever presses again must not hit the button of the training shop.
    expect(Math.abs((await topOfButton()) - topBefore)).toBeLessThan(5);
  });

  test("an uncovered PIN is covered again once its field is emptied or left, and signs in while it shows", async () => {
    // The type of the input tells what the user sees: "text" shows the digits, "password" masks
    // them. It is polled because the page changes it some time after the tap.
    const expectShown = (isShown: boolean) =>
      expect.poll(() => field("PIN").getAttribute("type")).toBe(isShown ? "text" : "password");
    const eye = button("Afficher le mot de passe");
    await field("Utilisateur").fill("moussa");
    await field("PIN").tap();
    await eye.tap();
    // A wrong PIN, entered while it shows. The refusal empties the field, and that alone has to
    // cover it again, without another tap on the eye.
    await pressKeys(..."9999");
    await expectShown(true);
    await pressKeys("✓");
    await errorLine().waitFor();
    await expectShown(false);

    await pressKeys(...pin);
    await eye.tap();
    await expectShown(true);
    await field("Utilisateur").tap();
    await expectShown(false);
    // This second round begins from the user field instead of the PIN field. Uncovering from there
    // must end in the same way once the user field is touched.
    await eye.tap();
    await expectShown(true);
    await field("Utilisateur").tap();
    await expectShown(false);
    // Left uncovered on purpose: covering the PIN as the finger moves on to the button must not
    // cost the tap that signs in.
    await eye.tap();
    await button("Connexion PIN").tap();
    await page.locator("[data-sidebar]").waitFor();
  });

  test("a till left alone locks itself, and only the lock card hears the keys", async () => {
    await signIn("awa");
    await link("Caisse").click();
    // Opens a dialog that stays behind the lock card. It is the witness for the whole test: had
    // Escape reached it, it would be gone after unlocking.
    await button("Opérations caisse").click();
    // Five hours are long enough to lock the till but stay under the twelve after which the
    // session ends. The page does not notice the new time by itself here; the event on the next
    // line makes it look.
    shop.setTime(new Date(Date.now() + 5 * 3_600_000));
    await tellPage("visibilitychange");
    await lockCard().waitFor();
    await page.keyboard.press("Escape");
    await pressKeys(..."9999");
    await pressKeys("✓");
    await lockCard().getByText("NIP ou mot de passe invalide.").waitFor();
    // With 60 ms between the keys this counts as a hand and not as a scanner, whose input the lock
    // card drops.
    await page.keyboard.type("8888", { delay: 60 });
    await page.keyboard.press("Enter");
    await expect.poll(() => field("NIP ou mot de passe").inputValue()).toBe("");
    // Nothing brings a refused PIN back.
    for (const key of ["Control+z", "Control+y"]) await page.keyboard.press(key);
    expect(await field("NIP ou mot de passe").inputValue()).toBe("");
    await pressKeys("1");
    await button("Mot de passe", lockCard()).click();
    await pressKeys("M");
    // fill() replaces the whole value, so whatever the "1" and the "M" left in the field is no
    // part of the password.
    await field("NIP ou mot de passe").fill(password);
    await pressKeys("✓");
    await lockCard().waitFor({ state: "detached" });
    // The one dialog left is the one opened before the lock. It must also get the focus back,
    // since the Escape below is sent to whatever has the focus.
    expect(await page.getByRole("dialog").count()).toBe(1);
    await expect.poll(() => page.locator("[role=dialog]:focus").count()).toBe(1);
    await page.keyboard.press("Escape");
    expect(await page.getByRole("dialog").count()).toBe(0);
    shop.setTime(null);
  });

  test("a name that the shop was given on another till shows within a minute", async () => {
    // Installed before signing in, so that the timers the page starts from then on follow this
    // clock and a minute passes without waiting.
    await page.clock.install();
    await signIn("awa");
    // Written straight to the database, so the page gets no sign of the change and has to find it
    // by asking again.
    getDatabaseClient().update("CompanySettings", {}, { companyName: "Épicerie Bel Air" });
    await page.clock.runFor(60_000);
    await waitForText("Épicerie Bel Air");
  });

  test("a dashboard that was locked at midnight shows the new day once it is unlocked", async () => {
    await page.clock.install();
    await signIn("awa");
    await waitForText("État caisse");
    shop.setTime(new Date(Date.now() + 5 * 3_600_000));
    await tellPage("visibilitychange");
    await lockCard().waitFor();
    // A full day passes a midnight whatever the hour at which the test runs. It moves the clock of
    // the page only: the shop stays five hours ahead, so the session is still young enough to be
    // unlocked.
    await page.clock.fastForward("24:00:00");
    await field("NIP ou mot de passe").fill(pin);
    await button("Déverrouiller").click();
    await lockCard().waitFor({ state: "detached" });
    await waitForText("État caisse");
    shop.setTime(null);
  });

  test("a page that opened just after its till had locked itself is complete once it is unlocked", async () => {
    await signIn("awa");
    await heading("Tableau de bord").waitFor();
    // Each text appears only after the page has loaded its data, so finding it shows that the
    // requests refused during the lock were made again.
    for (const [path, text] of [
      ["/cash-control", "Aucune opération caisse trouvée"],
      ["/customers", "Aucun client trouvé"],
      ["/users", "moussa"],
      ["/audit", "Awa Kossou"],
    ] as const) {
      // Locks the session behind the back of the page, which therefore opens the next address as
      // if nothing had happened and has its requests refused.
      getDatabaseClient().update("Session", { active: true }, { lockedAt: new Date() });
      await goTo(path);
      // The page drops this event while it reports its last activity.
      await expect.poll(() => tellPage("visibilitychange").then(() => lockCard().isVisible())).toBe(true);
      await field("NIP ou mot de passe").fill(pin);
      await button("Déverrouiller").click();
      await page.getByRole("main").getByText(text).filter({ visible: true }).first().waitFor();
      // The requests that failed while the till was locked must leave no error behind once the
      // data is there.
      expect(await errorLine().count()).toBe(0);
    }
  });

  test("a mistyped PIN leaves the page behind the lock where it was", async () => {
    await signIn("awa");
    // A low window leaves the page little room, so a shift caused by the message on the lock card
    // would show.
    await page.setViewportSize({ width: 1024, height: 560 });
    await goTo("/settings");
    const notice = page.locator("main .notice").first();
    await notice.waitFor();
    getDatabaseClient().update("Session", { active: true }, { lockedAt: new Date() });
    await expect.poll(() => tellPage("visibilitychange").then(() => lockCard().isVisible())).toBe(true);
    const place = await notice.boundingBox();
    await field("NIP ou mot de passe").fill("9999");
    await button("Déverrouiller").click();
    await lockCard().getByText("NIP ou mot de passe invalide.").waitFor();
    // boundingBox() is measured from the window, so this catches scrolling as well as a change of
    // the layout.
    expect(await notice.boundingBox()).toEqual(place);
  });

  // Each page is opened twice, first with its request refused and then with it answered. The
  // second visit proves that the text looked for is really the one the page uses; otherwise a
  // changed wording would let the first check pass for nothing. The shop must hold no rows in
  // these lists, so a test that adds some has to come after this one or clean up.
  test("a list that could not be loaded is not called empty", async () => {
    await signIn("awa");
    for (const [path, channel, empty] of [
      ["/sales/history", "sales:list", "Aucune vente"],
      ["/cash-control", "cashOperations:list", "Aucune opération caisse"],
      ["/products", "products:listPage", "Aucun produit trouvé"],
      ["/labels", "labels:listProducts", "Aucun produit trouvé"],
      ["/categories", "categories:list", "Aucune catégorie."],
      ["/inventory/valuation", "stock:getValuation", "Aucun stock à valoriser"],
      ["/customers", "customers:list", "Aucun client trouvé"],
      ["/suppliers", "suppliers:list", "Aucun fournisseur"],
      ["/purchases", "purchases:list", "Aucune commande"],
      ["/promotions", "promotions:list", "Aucune donnée"],
      ["/stores", "activationCodes:list", "Aucun code"],
      ["/backup", "backup:list", "Aucune sauvegarde"],
    ] as const) {
      const accept = refuseRequests(channel, "INTERNAL_ERROR: Panne.");
      await goTo(path);
      // The count below does not wait, so the failure has to be on the screen first.
      await errorLine().first().waitFor();
      const emptyText = page.getByText(empty).filter({ visible: true });
      // A soft expectation lets the loop go on to the other pages, and the path in the message
      // tells which one failed.
      expect.soft(await emptyText.count(), path).toBe(0);
      accept();
      // Going home in between makes the page open anew, so that it sends its request again.
      await goTo("/");
      await heading("Tableau de bord").waitFor();
      await goTo(path);
      await emptyText.first().waitFor();
    }
  });

  test("a code that is scanned on the lock card costs no attempt, and after twelve hours it leads to the sign-in", async () => {
    await signIn("awa");
    await link("Caisse").click();
    await button("Verrouiller la caisse").click();
    const secret = lockCard().locator("input");
    await secret.focus();
    // Five wrong PINs would lock it.
    for (const code of ["6001234567892", "4711", "4711", "8020", "4711", "8020"]) {
      await scan(code);
      await expect.poll(() => secret.inputValue()).toBe("");
    }
    // The hand that types its PIN all day is almost as fast as a scanner.
    await page.keyboard.type(`${pin}\n`, { delay: 55 });
    await lockCard().waitFor({ state: "detached" });

    await button("Verrouiller la caisse").click();
    // Thirteen hours are past the twelve that a session may last, so the right PIN no longer
    // unlocks and leads to the sign-in with its reason.
    shop.setTime(new Date(Date.now() + 13 * 3_600_000));
    await secret.fill(pin);
    await button("Déverrouiller").click();
    await waitForToast("La durée maximale de la session est dépassée. Reconnectez-vous.");
    shop.setTime(null);
    await signIn("awa");
  });

  test("whoever is signed out after twelve hours of work is told why", async () => {
    await signIn("awa");
    await heading("Tableau de bord").waitFor();
    shop.setTime(new Date(Date.now() + 13 * 3_600_000));
    // Runs even if an expectation fails, so the tests that follow get the usual time in any case.
    onTestFinished(() => shop.setTime(null));
    // The page drops this event while it reports its last activity.
    await expect.poll(() => tellPage("visibilitychange").then(() => button("Connexion PIN").isVisible())).toBe(true);
    await waitForToast("La durée maximale de la session est dépassée. Reconnectez-vous.");
  });

  test("somebody else takes over a locked till", async () => {
    await signIn("awa");
    await link("Caisse").click();
    await button("Verrouiller la caisse").click();
    await button("Changer d’utilisateur").click();
    await signIn("moussa");
    // The role of moussa lacks the rights to sell, so this message shows that the rights of awa
    // did not stay with the till.
    await waitForText(
      "Votre rôle ne permet pas de vendre. Permission(s) manquante(s) : Accéder à la caisse, Créer dans les ventes, Voir les produits",
    );
    await button("Afficher le menu").click();
    await page.getByText("moussa").first().waitFor();
  });

  test("a saved language is put on at once and stays for the next sign-in", async () => {
    await signIn("awa");
    getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "en" });
    // The language was changed in the database only, so the page has to be told to read the
    // settings again.
    await tellPage("orvela-pos-settings-refresh");
    await link("Dashboard").waitFor();
    // The shop is back to French before the reload, and yet the sign-in must still be English. The
    // language therefore can't come from the setting as it is now, only from what was kept of it.
    // The tests that follow also need French in the database.
    getDatabaseClient().update("CompanySettings", {}, { displayLanguage: "fr" });
    await page.reload();
    await button("Sign in with PIN").waitFor();
  });

  test("a page that can't be drawn leaves a way back and a report", async () => {
    // Leaves a rejection that nothing handles. Without void, evaluate() would wait for the promise
    // and fail here in the test instead.
    await page.evaluate("void Promise.reject(null)");
    // A name of null breaks the drawing of the page after the sign-in, not the sign-in itself.
    fakeReplies("settings:getRuntime", { companyName: null });
    await field("Utilisateur").fill("awa");
    await field("PIN").fill(pin);
    await page.keyboard.press("Enter");
    await page.getByText("Erreur inconnue.").waitFor();
    await button("Réessayer").click();
    await button("Connexion PIN").waitFor();
    // Entries may still be waiting to be written, so the file is read only after the flush.
    await technicalLogger.flush();
    const log = readFileSync(technicalLogger.getCurrentFilePath(), "utf8");
    // Counts both kinds together: one entry for the promise rejected above and one for the page
    // that could not be drawn.
    expect(log.match(/"event":"(interface.render_failed|unhandledrejection)"/g)).toHaveLength(2);
    takeUncaughtErrors();
  });
});

test("a start that comes to no end says so by itself", async () => {
  const start = await page.context().newPage();
  onTestFinished(() => start.close());
  // The clock has to be in place before the content, whose timers would otherwise run in real
  // time.
  await start.clock.install();
  await start.setContent(transitionHtml({ targetMode: "production", purpose: "startup" }, "fr"));
  await start.evaluate("__setRuntimeStage('DATABASE')");
  const status = start.getByRole("status");
  // One minute in, the stage is still shown as usual. Only the second minute brings the advice to
  // restart.
  await start.clock.fastForward("01:00");
  await status.getByText("Initialisation des données locales…").waitFor();
  await start.clock.fastForward("01:00");
  await status.getByText("redémarrez l’ordinateur").waitFor();
  await start.evaluate("__setRuntimeStage('READY')");
  // More than the two minutes that led to the advice, so this shows that a finished start is not
  // followed by a late warning.
  await start.clock.fastForward("05:00");
  await status.getByText("Interface prête").waitFor();
});
