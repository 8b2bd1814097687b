/*
 * Checks which sentence errorMessage makes of a failure, from the wrapped text that the request
 * layer throws to the line that somebody reads. The first group goes through the ways a text is
 * chosen: by code, by sentence, by printer reason or by fallback. The second sends form refusals,
 * whose text is JSON, and expects either the named fields or one summary.
 */
import { describe, expect, test, vi } from "vitest";
import { stoppedPrinterMessage } from "../../shared/printing/printer-errors.ts";
import { printerStatusBits } from "../../shared/printing/printer-status.ts";
import { translate } from "../../shared/translations/index.ts";
import { applicationErrorCode, errorMessage, TranslatedError } from "./errors.ts";

// Stands in for the page, which this test doesn't have. Its language counts only where a test
// passes none.
vi.stubGlobal("document", { documentElement: { lang: "pt" } });

const unknown = (language: string) => translate(language, "common.messages.unknownError");
/**
 * The last resort for a coded refusal: it names the code, where `unknown` names nothing.
 */
const failed = (language: string, code: string) => translate(language, "errors.operationFailed", { code });
/**
 * Electron puts the first part in front of what a handler throws. "Error: " stands twice because
 * the code has to strip any number of them before it looks for a code.
 */
const remote = (text: string) => new Error(`Error invoking remote method 'sales:create': Error: Error: ${text}`);

describe("what people read about a failure", () => {
  // The rows differ in what decides the text. The full disk goes by its sentence, although it has
  // a code; ROLE_IN_USE goes by the list of texts elsewhere; CUSTOMER_NOT_FOUND has no text of its
  // own, so its sentence is translated. INVALID_UNLOCK reads as its sentence in French, but in
  // Portuguese only the code can be named. Without a code, the text stays as it is unless it looks
  // French to a reader of another language. The TranslatedError row has accents that would look
  // French too, so it must be returned before that check.
  test.each<[string, unknown, string, string]>([
    [
      "a known code",
      remote("STOCK_INSUFFICIENT: Stock insuffisant."),
      "en",
      translate("en", "errors.STOCK_INSUFFICIENT"),
    ],
    [
      "a full disk, whatever failed by it",
      remote(
        "RECOVERY_PERSISTENCE_REQUIRED: Le disque de l’ordinateur est plein. Libérez de la place, puis réessayez.",
      ),
      "en",
      "The computer’s disk is full. Free some space, then try again.",
    ],
    [
      "an article that can't be ordered",
      remote("PRODUCT_INACTIVE: Le produit Sel est inactif."),
      "pt",
      "Sel está inativo.",
    ],
    [
      "an article that is out of stock",
      remote("STOCK_INSUFFICIENT: Stock insuffisant pour Sel. Stock disponible : 2, demandé : 5."),
      "pt",
      "Stock insuficiente de Sel. Em stock: 2, necessário: 5.",
    ],
    [
      "a mistyped password of the first user",
      remote("SETUP_PASSWORD_MISMATCH: La confirmation du mot de passe ne correspond pas."),
      "pt",
      "As palavras-passe não são iguais. Introduza a mesma nos dois campos.",
    ],
    [
      "a manager without the permission to approve",
      remote("MANAGER_PERMISSION_MISSING: Cet utilisateur n’a pas la permission « Approuver un retour »."),
      "pt",
      "Este utilizador não tem a permissão “Aprovar uma devolução”.",
    ],
    ["a text that stands elsewhere", remote("ROLE_IN_USE: Rôle utilisé."), "en", translate("en", "users.role.inUse")],
    [
      "an unknown code, French",
      new Error("INVALID_UNLOCK: NIP ou mot de passe invalide."),
      "fr",
      "NIP ou mot de passe invalide.",
    ],
    [
      "a code without a text, by its sentence",
      new Error("CUSTOMER_NOT_FOUND: Client introuvable."),
      "en",
      "Customer not found.",
    ],
    [
      "a sentence that names somebody",
      new Error("CUSTOMER_EMAIL_DUPLICATE: Un client avec cet email existe déjà. Il s’agit de Bio (Bel Air)."),
      "en",
      "Bio (Bel Air) already has this email.",
    ],
    [
      "a refused activation, in the cloud's own words",
      new Error("CLOUD_ACTIVATION_FAILED: Code inconnu."),
      "en",
      translate("en", "errors.activationRefused"),
    ],
    ["an unknown code, other", new Error("INVALID_UNLOCK: NIP invalide."), "pt", failed("pt", "INVALID_UNLOCK")],
    ["a message of several lines", new Error("X1: un\ndeux"), "fr", "un\ndeux"],
    ["a blank before the colon is no code", new Error("X1 : two"), "en", "X1 : two"],
    ["French without a code", new Error("Connexion impossible"), "fr", "Connexion impossible"],
    ["French without a code, elsewhere", new Error("Connexion impossible"), "en", unknown("en")],
    ["English without a code", new Error("Network down"), "pt", "Network down"],
    [
      "the prefix only at the start",
      new Error("a Error invoking remote method 'x': b"),
      "en",
      "a Error invoking remote method 'x': b",
    ],
    [
      "what the interface translated itself",
      new TranslatedError("Ligação impossível: é tarde"),
      "pt",
      "Ligação impossível: é tarde",
    ],
    ["no error at all", "STOCK_INSUFFICIENT: text", "fr", unknown("fr")],
  ])("%s", (_name, error, language, text) => {
    expect(errorMessage(error, language)).toBe(text);
  });

  test("a stopped printer gives its reasons in the reader's language, before the advice", () => {
    // Two status bits joined into one value, so both reasons must come back out of the sentence.
    // The shared function writes it, which ties its wording to the code that reads it.
    const message = stoppedPrinterMessage("Caisse", printerStatusBits.paused | printerStatusBits.paperJam);
    const advice = translate("en", "errors.PRINTER_JOB_FAILED");
    expect(errorMessage(remote(`PRINTER_JOB_FAILED: ${message}`), "en")).toBe(
      `The printer “Caisse” has stopped: Printing paused · Paper jam. ${advice}`,
    );
    // No reasons can be read from this sentence, so the advice stands alone.
    expect(errorMessage(remote("PRINTER_JOB_FAILED: Autre raison."), "en")).toBe(advice);
  });

  test("the page's language counts when none is given", () => {
    // A number is no Error and has no message to read, so this is the unknown error in the stubbed
    // "pt".
    expect(errorMessage(12)).toBe(unknown("pt"));
  });

  test("the code is there for pages that act on it", () => {
    expect(applicationErrorCode(remote("STOCK_INSUFFICIENT: Stock insuffisant."))).toBe("STOCK_INSUFFICIENT");
    // No code with a colon stands at the start, which gives null and not an empty string.
    expect(applicationErrorCode(new Error("rien"))).toBeNull();
  });
});

describe("a refused user form", () => {
  // `more` adds keys beside `version` and `issues`, to make a refusal that the parser must not
  // accept.
  const refusal = (issues: unknown, more = {}) =>
    new Error(`USER_VALIDATION_ERROR: ${JSON.stringify({ version: 1, issues, ...more })}`);
  const nameMissing = { field: "fullName", reason: "required" };

  test("names every field once with what is wrong", () => {
    // The name is sent twice and read once, at its first place.
    const text = errorMessage(refusal([nameMissing, { field: "pin", reason: "invalidPin" }, nameMissing]), "fr");
    expect(text).toBe(
      "Nom complet : Ce champ est obligatoire. · PIN : Le PIN doit contenir uniquement 4 à 12 chiffres.",
    );
    expect(errorMessage(refusal([nameMissing]), "en")).toBe("Full name: This field is required.");
  });

  // Most rows contain an issue that would be readable by itself, yet one broken rule discards the
  // entire list. Repeated issues are allowed, as the test above shows, so the 33 equal ones fail
  // by their number. In the row of 8193 characters the blanks fill the message up to 8192, code
  // included, and the final "x" keeps them from being trimmed away before the length is checked.
  test.each([
    ["a third key", refusal([nameMissing], { more: 1 })],
    ["33 issues", refusal(Array(33).fill(nameMissing))],
    ["no issue", refusal([])],
    ["a fourth key in an issue", refusal([{ ...nameMissing, limit: 1, other: 1 }])],
    ["a limit that is not the field's", refusal([{ field: "fullName", reason: "tooLong", limit: 121 }])],
    ["a limit of null", refusal([{ ...nameMissing, limit: null }])],
    ["a reason that the field can't have", refusal([{ field: "pin", reason: "invalidEmail" }])],
    ["8193 characters", new Error(refusal([nameMissing]).message.padEnd(8192, " ").concat("x"))],
    ["no JSON", new Error("USER_VALIDATION_ERROR: {")],
  ])("%s: only the summary", (_name, error) => {
    expect(errorMessage(error, "fr")).toBe(translate("fr", "users.validation.summary"));
  });
});
