// The page of the save dialog. Each function that it defines resolves to the user's action.
import type { Language } from "../../../shared/translations/index.ts";
import { textIn } from "../window-text.ts";

/**
 * What the dialog shows at one step. It travels into the page as JSON, so only plain data fits,
 * and `choose` redraws the buttons from it each time.
 */
export interface SaveDialogState {
  title: string;
  /**
   * Each becomes a button that answers `open` with the drive itself as the folder. With an empty
   * list the row takes no space, through the `#drives:empty` rule.
   */
  drives: string[];
  /** The folders that lead to the shown one, from the root. */
  path: { name: string; folder: string }[];
  folders: string[];
  /**
   * A click only copies the name into the field. No answer goes out, so the user can still edit it
   * before saving.
   */
  files: string[];
  /**
   * The part before the last dot is preselected, so that typing replaces it and keeps the
   * extension: for `report.pdf` the selection runs from 0 to 6.
   */
  name: string;
}
/**
 * One answer ends one call of `choose`. All but `cancel` carry the trimmed name field, so that a
 * typed name survives a change of folder. `open` holds a full path, while `child` is joined to the
 * shown folder. In `save` the name is never empty, because the button focuses an empty field
 * instead of answering.
 */
export type SaveDialogAnswer =
  | { did: "open"; folder: string; name: string }
  | { did: "go into" | "create"; child: string; name: string }
  | { did: "save"; name: string }
  | { did: "cancel" };

/**
 * The lists carry no language keys, so position alone tells the languages apart: French, English,
 * Portuguese. A new text must keep that order.
 */
const texts = {
  saveAs: ["Enregistrer sous", "Save as", "Guardar como"],
  newFolder: ["Nouveau dossier", "New folder", "Nova pasta"],
  folderName: ["Nom du nouveau dossier", "Name of the new folder", "Nome da nova pasta"],
  cancel: ["Annuler", "Cancel", "Cancelar"],
  save: ["Enregistrer", "Save", "Guardar"],
} as const;

/**
 * Loaded once per dialog, after which `choose` and `ask` are called in it by name, so both must
 * stay global functions. Handlers are assigned as properties such as `onclick`, which lets each
 * step replace those of the one before, where added listeners would pile up. While a prompt is
 * open, the page's key handler stands back, so Escape ends the prompt and not the whole dialog.
 */
export function saveDialogHtml(language: Language): string {
  // The result goes into the markup as it is, and `folderName` also into a double-quoted string of
  // the script, so that text must not contain a double quote.
  const t = (name: keyof typeof texts) => textIn(language, texts[name]);
  // The page's script is part of this template too, so a backtick or placeholder in it takes
  // effect here, before the page sees it.
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<title>${t("saveAs")}</title>
<style>
* { box-sizing: border-box; }
body {
  display: flex; flex-direction: column; gap: 12px; height: 100vh; margin: 0; padding: 16px; background: #f5f8fc;
  color: #14213d; font: 15px/1.4 "Inter", "Segoe UI", system-ui, sans-serif;
}
label { display: grid; gap: 4px; font-weight: 600; }
input { min-height: 40px; padding: 0 10px; border: 1px solid #b9c4d6; border-radius: 8px; font: inherit; }
nav, #drives { display: flex; flex-wrap: wrap; gap: 4px; }
#drives:empty { display: none; }
button {
  min-height: 40px; padding: 0 14px; border: 1px solid #b9c4d6; border-radius: 8px; background: #fff; color: inherit;
  font: inherit; cursor: pointer;
}
button.main { border-color: #1269ff; background: #1269ff; color: #fff; font-weight: 600; }
nav button { min-height: 32px; padding: 0 8px; border-color: transparent; background: none; }
nav button:last-child { font-weight: 600; }
ul { flex: 1; margin: 0; padding: 4px; overflow: auto; border: 1px solid #d9e1ee; border-radius: 8px; background: #fff; }
li { list-style: none; }
li button { width: 100%; border: 0; text-align: left; }
li button:hover { background: #e8f0ff; }
li .folder::before {
  content: ""; display: inline-block; width: 16px; height: 12px; margin-right: 10px; border-radius: 2px;
  background: #f2b632;
}
li .file { padding-left: 40px; color: #52607a; }
footer { display: flex; gap: 8px; justify-content: flex-end; }
footer :first-child { margin-right: auto; }
dialog { max-width: 420px; border: 1px solid #d9e1ee; border-radius: 10px; overflow-wrap: anywhere; }
</style>
</head>
<body>
<label><span id="title"></span><input id="name"></label>
<div id="drives"></div>
<nav></nav>
<ul></ul>
<footer>
<button type="button" id="create">${t("newFolder")}</button>
<button type="button" id="cancel">${t("cancel")}</button>
<button type="button" id="save" class="main">${t("save")}</button>
</footer>
<dialog><p></p><footer><button type="button">${t("cancel")}</button><button type="button" class="main">OK</button></footer></dialog>
<script>
const find = (selector) => document.querySelector(selector);
const name = () => find("#name").value.trim();
const button = (text, act, kind = "") =>
  Object.assign(document.createElement("button"), { type: "button", textContent: text, className: kind, onclick: act });
const row = (...buttons) => {
  const item = document.createElement("li");
  item.append(...buttons);
  return item;
};

function choose({ title, drives, path, folders, files, name: proposed }) {
  find("#title").textContent = title;
  find("#name").value = proposed;
  return new Promise((answer) => {
    const goInto = (child) => answer({ did: "go into", child, name: name() });
    const opening = (text, folder) => button(text, () => answer({ did: "open", folder, name: name() }));
    find("#drives").replaceChildren(...drives.map((drive) => opening(drive, drive)));
    find("nav").replaceChildren(...path.map(({ name: text, folder }) => opening(text, folder)));
    find("ul").replaceChildren(
      ...folders.map((folder) => row(button(folder, () => goInto(folder), "folder"))),
      ...files.map((file) => row(button(file, () => { find("#name").value = file; }, "file"))),
    );
    find("#save").onclick = () => (name() ? answer({ did: "save", name: name() }) : find("#name").focus());
    find("#cancel").onclick = () => answer({ did: "cancel" });
    find("#create").onclick = async () => {
      const child = await ask("${t("folderName")}", true);
      if (child) answer({ did: "create", child, name: name() });
    };
    onkeydown = ({ key, target }) => {
      if (find("dialog").open) return;
      if (key === "Escape") answer({ did: "cancel" });
      if (key === "Enter" && target.id === "name") find("#save").click();
    };
    find("#name").focus();
    find("#name").setSelectionRange(0, proposed.lastIndexOf("."));
  });
}

/** Shows a prompt. Resolves to false when cancelled, otherwise to true or the typed text. */
function ask(text, wantsText = false) {
  const dialog = find("dialog");
  const field = document.createElement("input");
  dialog.querySelector("p").replaceChildren(text, ...(wantsText ? [document.createElement("br"), field] : []));
  dialog.showModal();
  if (wantsText) field.focus();
  return new Promise((answer) => {
    const end = (value) => {
      dialog.onclose = null;
      dialog.close();
      answer(value);
    };
    const [no, yes] = dialog.querySelectorAll("button");
    no.onclick = () => end(false);
    yes.onclick = () => end(wantsText ? field.value.trim() : true);
    field.onkeydown = ({ key }) => key === "Enter" && yes.click();
    dialog.onclose = () => answer(false);
  });
}
</script>
</body>
</html>
`;
}
