import { escapeHtml } from "../../../shared/printing/html.ts";
import type { Language } from "../../../shared/translations/index.ts";
import type { Message } from "../desktop.ts";

/** A message page whose button closes the window. */
export const messageHtml = ({ title, message, detail }: Message, language: Language): string => `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
<style>
body {
  display: grid; place-items: center; min-height: 100vh; margin: 0; background: #f5f8fc; color: #14213d;
  font: 16px/1.5 "Inter", "Segoe UI", system-ui, sans-serif;
}
main { max-width: 480px; padding: 28px; border: 1px solid #d9e1ee; border-radius: 10px; background: #fff; }
h1 { margin: 0 0 8px; font-size: 20px; line-height: 1.3; }
p { margin: 0 0 20px; color: #52607a; overflow-wrap: anywhere; }
button {
  min-width: 96px; min-height: 44px; border: 0; border-radius: 8px; background: #1269ff; color: #fff;
  font: inherit; font-weight: 600; cursor: pointer;
}
</style>
</head>
<body>
<main role="alertdialog" aria-labelledby="message" aria-describedby="detail">
<h1 id="message">${escapeHtml(message)}</h1>
<p id="detail">${escapeHtml(detail)}</p>
<button type="button" autofocus onclick="window.close()">OK</button>
</main>
</body>
</html>
`;
