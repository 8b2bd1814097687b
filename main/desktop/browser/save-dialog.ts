// Our own save dialog, because the browser's overwrites existing files without asking.
import { existsSync, mkdirSync, readdirSync } from "node:fs";
import path from "node:path";
import { compareNames } from "../../../shared/name-order.ts";
import type { Language } from "../../../shared/translations/index.ts";
import { isAmongShopData } from "../../runtime/profile.ts";
import type { SaveFileOptions } from "../desktop.ts";
import { textIn } from "../window-text.ts";
import type { BrowserPage } from "./browser-page.ts";
import { type SaveDialogAnswer, type SaveDialogState, saveDialogHtml } from "./save-dialog-page.ts";

const texts = {
  shopFolder: [
    "Orvela POS garde ses données dans ce dossier. Choisissez-en un autre.",
    "Orvela POS keeps its data in this folder. Choose another one.",
    "O Orvela POS guarda os seus dados nesta pasta. Escolha outra.",
  ],
  replace: [
    "« {name} » existe déjà. Remplacer ce fichier ?",
    "“{name}” already exists. Replace this file?",
    "“{name}” já existe. Substituir este ficheiro?",
  ],
  notCreated: [
    "Ce dossier ne peut pas être créé ici.",
    "This folder cannot be created here.",
    "Não é possível criar esta pasta aqui.",
  ],
} as const;

/** Returns the chosen file, or null. */
export async function askForSaveFile(
  page: BrowserPage,
  options: SaveFileOptions,
  { language, drives }: { language: Language; drives: () => string[] },
): Promise<string | null> {
  await page.loadDocument(saveDialogHtml(language));
  let folder = path.dirname(options.defaultPath);
  let name = path.basename(options.defaultPath);
  for (;;) {
    // The drives are listed at each step, since a USB stick may be plugged in while the dialog is open.
    const answer = await call<SaveDialogAnswer>(page, "choose", describe(folder, name, drives(), options));
    if (answer.did === "cancel") return null;
    name = answer.name;
    if (answer.did === "open") folder = answer.folder;
    if (answer.did === "go into") folder = path.join(folder, answer.child);
    if (answer.did === "create") folder = await create(page, folder, answer.child, language);
    if (answer.did !== "save") continue;
    const file = path.resolve(folder, withExtension(name, options.fileType.extension));
    // Tests the resolved file and not the folder, because a typed name may lead elsewhere: `../b`
    // in `/srv/a` gives `/srv/b.pdf` for the extension `pdf`.
    if (isAmongShopData(file)) {
      await call(page, "ask", textIn(language, texts.shopFolder));
      continue;
    }
    // A function as replacement keeps `$` in file names literal. As a plain string, `a$&.pdf`
    // would be shown as `a{name}.pdf`.
    const question = textIn(language, texts.replace).replace("{name}", () => path.basename(file));
    // A refused or closed prompt resolves to false, and the loop shows the same folder and name
    // again.
    if (!existsSync(file) || (await call<boolean>(page, "ask", question))) return file;
  }
}

/**
 * Returns the folder to show next: the new one, or the old one after a failure. An existing folder
 * of that name is simply opened, since a recursive `mkdirSync` accepts it.
 */
async function create(page: BrowserPage, folder: string, child: string, language: Language): Promise<string> {
  const created = path.join(folder, child);
  try {
    // Thrown only to reach the catch below, so that this refusal and a failed `mkdirSync` show one
    // message.
    if (isAmongShopData(created)) throw new Error("The folder would lie among the shop's data");
    mkdirSync(created, { recursive: true });
    return created;
  } catch {
    await call(page, "ask", textIn(language, texts.notCreated));
    return folder;
  }
}

function describe(
  folder: string,
  name: string,
  drives: string[],
  { title, fileType }: SaveFileOptions,
): SaveDialogState {
  // A symbolic link counts as neither directory nor file in these entries, so links are not
  // listed.
  const entries = readableEntries(folder).filter((entry) => !entry.name.startsWith("."));
  const names = (wanted: typeof entries) => wanted.map((entry) => entry.name).sort(compareNames);
  return {
    title,
    drives,
    path: pathTo(folder),
    folders: names(entries.filter((entry) => entry.isDirectory())),
    files: names(entries.filter((entry) => entry.isFile() && entry.name.endsWith(`.${fileType.extension}`))),
    name,
  };
}

function readableEntries(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    // An unreadable folder looks empty, and the user can leave it by the path or drive buttons.
    return [];
  }
}

/**
 * Recurses up to the root, whose parent is itself and whose base name is empty, hence the
 * fallback: `/srv/out` yields `/`, `srv` and `out`.
 */
function pathTo(folder: string): SaveDialogState["path"] {
  const parent = path.dirname(folder);
  return [...(parent === folder ? [] : pathTo(parent)), { name: path.basename(folder) || folder, folder }];
}

/**
 * Expects the extension in lower case and without its dot. For `pdf`, `a.PDF` stays as it is and
 * `a.b` becomes `a.b.pdf`.
 */
const withExtension = (name: string, extension: string): string =>
  path.extname(name).toLowerCase() === `.${extension}` ? name : `${name}.${extension}`;

/**
 * The JSON text doubles as a script literal. The type of the result is only asserted, so `T` must
 * match what the page's function answers.
 */
const call = async <T>(page: BrowserPage, name: string, argument: unknown): Promise<T> =>
  (await page.run(`${name}(${JSON.stringify(argument)})`)) as T;
