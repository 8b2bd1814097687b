/*
 * Builds the complete HTML page that the main window shows when its interface fails to load, with
 * advice for the user and the error code. The styles are inline and no other file is referenced,
 * because the page must appear when loading has just failed.
 */
import type { Language } from "../../../shared/translations/index.ts";
import type { Text } from "../../../shared/translations/text.ts";
import { textIn } from "../../desktop/window-text.ts";
import { isPackagedRun } from "../../runtime/profile.ts";

/** Takes the place of an interface that could not be loaded. */
export function diagnosticHtml(errorCode: number, language: Language): string {
  const t = (text: Text) => textIn(language, text);
  // An installed application gives its advice in the shop's language. A development run gives the
  // developer a fixed French text that bypasses the translation.
  const guidance = isPackagedRun()
    ? t([
        "Fermez puis relancez Orvela POS. Si le problème persiste, transmettez les journaux techniques au support.",
        "Close Orvela POS and start it again. If this goes on, send the technical logs to support.",
        "Feche o Orvela POS e volte a abri-lo. Se o problema continuar, envie os registos técnicos ao suporte.",
      ])
    : "Le serveur de développement ne répond pas. Relancez-le depuis le dossier du projet : npm run dev.";
  // Nothing is escaped on insertion: the values are a number, a language code and texts fixed in
  // this function. A text from elsewhere would have to be escaped first.
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<title>Orvela POS</title>
<style>
body {
  display: grid; place-items: center; min-height: 100vh; margin: 0; background: #f5f8fc; color: #14213d;
  font: 16px/1.5 "Inter", "Segoe UI", system-ui, sans-serif;
}
main { max-width: 560px; padding: 32px; border: 1px solid #d9e1ee; border-radius: 10px; background: #fff; }
.tag { margin: 0 0 8px; color: #52607a; font-size: 13px; font-weight: 600; }
h1 { margin: 0 0 12px; font-size: 24px; line-height: 1.25; }
p { margin: 0 0 16px; }
code { color: #52607a; font: inherit; font-size: 14px; }
</style>
</head>
<body>
<main>
<p class="tag">Orvela POS · Diagnostic</p>
<h1>${t(["Impossible de charger l’interface", "The interface cannot be loaded", "Não é possível carregar a interface"])}</h1>
<p>${guidance}</p>
<code>${t(["Erreur de chargement", "Loading error", "Erro de carregamento"])} ${errorCode}</code>
</main>
</body>
</html>
`;
}
