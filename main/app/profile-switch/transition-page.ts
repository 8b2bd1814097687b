// What the user sees while the application starts or changes profile.
import type { Language } from "../../../shared/translations/index.ts";
import type { Text } from "../../../shared/translations/text.ts";
import { textIn } from "../../desktop/window-text.ts";
import type { RuntimeMode } from "../../runtime/profile.ts";
import type { TransitionStage } from "./transition-state.ts";

/**
 * At start-up, `targetMode` is the profile being opened. For a switch, it is the one being changed
 * to.
 */
export interface TransitionWindowPurpose {
  targetMode: RuntimeMode;
  purpose: "startup" | "switch";
}

export const transitionBackground = "#f5f8fc";

/**
 * Each text lists French, English and Portuguese in this order, and `textIn` picks one. The
 * `Record` type makes a new stage without a text a type error. The page also uses these keys to
 * recognise the stages it is given.
 */
const statusTexts: Record<TransitionStage, Text> = {
  PREPARING: ["Préparation du profil…", "Preparing the profile…", "A preparar o perfil…"],
  DATABASE: ["Initialisation des données locales…", "Opening the shop’s data…", "A abrir os dados da loja…"],
  INTERFACE: ["Ouverture de l’interface…", "Opening the window…", "A abrir a janela…"],
  READY: ["Interface prête", "Ready", "Pronto"],
  ERROR: [
    "Le démarrage prend plus de temps que prévu. Fermez puis relancez Orvela POS.",
    "The start is taking longer than expected. Close Orvela POS and start it again.",
    "O arranque está a demorar mais do que o previsto. Feche o Orvela POS e volte a abri-lo.",
  ],
};
/** The page says so by itself, since whatever holds up the start may hold up the service too. */
const slowStart: Text = [
  "Le démarrage prend plus de temps que prévu. Une très grande boutique demande quelques minutes. Sinon, redémarrez l’ordinateur ; si cela se répète, contactez l’assistance.",
  "The start is taking longer than expected. A very large shop needs a few minutes. Otherwise restart the computer; if it happens again, contact support.",
  "O arranque está a demorar mais do que o previsto. Uma loja muito grande precisa de alguns minutos. Caso contrário, reinicie o computador; se voltar a acontecer, contacte o suporte.",
];
/**
 * Counts from the latest stage and not from the start. If DATABASE comes after 10 s and nothing
 * follows, the text appears at 100 s. It is used only at start-up; during a switch, the transition
 * host sets the ERROR stage after a time limit of its own.
 */
const slowStartMs = 90_000;
/**
 * How many of the three bars are lit, from the left. DATABASE lights those with index 0 and 1,
 * since both are below 2. READY adds none to INTERFACE, and ERROR falls back to the single bar of
 * the beginning.
 */
const barsLit: Record<TransitionStage, number> = { PREPARING: 1, DATABASE: 2, INTERFACE: 3, READY: 3, ERROR: 1 };

/**
 * The key is `startup` or, for a switch, the target mode. The names of the modes must therefore
 * stay the same as in `RuntimeMode`.
 */
const titles = {
  startup: ["Démarrage de Orvela POS", "Starting Orvela POS", "A iniciar o Orvela POS"],
  training: ["Passage au mode Formation", "Opening training", "A abrir a formação"],
  production: ["Retour à la production", "Back to the real shop", "De volta à loja real"],
} as const satisfies Record<string, Text>;

/**
 * The name stands under the brand and the description under the title, at start-up as well as
 * during a switch.
 */
const profiles = {
  training: {
    name: ["Boutique école", "Training shop", "Loja-escola"],
    description: [
      "Préparation de la boutique école isolée. Vos données de production ne sont pas modifiées.",
      "Preparing the separate training shop. The data of your real shop does not change.",
      "A preparar a loja-escola, separada. Os dados da sua loja real não mudam.",
    ],
  },
  production: {
    name: ["Environnement de production", "Real shop", "Loja real"],
    description: [
      "Préparation de votre environnement de caisse sécurisé.",
      "Preparing your till.",
      "A preparar a sua caixa.",
    ],
  },
} as const satisfies Record<RuntimeMode, Record<string, Text>>;

/**
 * Returns a complete page with its styles and script inside, so it loads no other file and can be
 * shown while the service is still starting. The profile, title and language are fixed when the
 * page is made; afterwards only the stage changes, through `window.__setRuntimeStage`. Texts go
 * into the markup as they are, so a `<` or `&` in one would be read as HTML.
 */
export function transitionHtml({ targetMode, purpose }: TransitionWindowPurpose, language: Language): string {
  const t = (text: Text) => textIn(language, text);
  // Training gets an amber accent and production a blue one. The letter in the mark is dark on
  // amber and white on blue.
  const training = targetMode === "training";
  // A start-up has the same title for both profiles. A switch to training takes the `training`
  // title, and a switch back the `production` one.
  const title = t(titles[purpose === "startup" ? purpose : targetMode]);
  // Translated here, so the page's script receives plain strings in one language. In English, for
  // example, PREPARING becomes "Preparing the profile…".
  const stages = Object.fromEntries(Object.entries(statusTexts).map(([stage, text]) => [stage, t(text)]));
  // The markup already shows PREPARING with one bar lit, so the page is right before its first
  // stage call. That call takes a stage it does not know as PREPARING; `Object.hasOwn` keeps
  // inherited names such as `toString` from passing as one. The old timer is cleared at each
  // stage, or its text could replace a newer status, and it starts again unless the stage is READY
  // or ERROR. For a switch, the condition becomes a literal `false` and no timer ever starts. The
  // close button is visible only while the body has the `error` class.
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>
:root { --accent: ${training ? "#e59b00" : "#1269ff"}; --soft: ${training ? "#fff1c2" : "#e8f0ff"}; }
* { box-sizing: border-box; }
html, body { height: 100%; margin: 0; }
body {
  display: grid; place-items: center; overflow: hidden; user-select: none; cursor: default;
  background: ${transitionBackground}; color: #14213d; font: 15px/1.45 "Inter", "Segoe UI", system-ui, sans-serif;
}
main { width: min(540px, 100%); padding: 28px 36px; }
.brand { display: flex; align-items: center; gap: 12px; margin-bottom: 26px; }
.mark {
  display: grid; place-items: center; width: 44px; height: 44px; border-radius: 10px;
  background: var(--accent); color: ${training ? "#14213d" : "#fff"}; font-size: 24px; font-weight: 700;
}
.brand strong { display: block; font-size: 16px; line-height: 1.25; }
.brand span { color: #52607a; font-size: 13px; }
.eyebrow {
  margin: 0 0 4px; color: #52607a; font-size: 12px; font-weight: 600; letter-spacing: .06em; text-transform: uppercase;
}
h1 { margin: 0 0 6px; font-size: 24px; line-height: 1.25; }
.description { margin: 0 0 22px; color: #52607a; }
.status {
  display: flex; align-items: center; gap: 12px; min-height: 52px; padding: 8px 14px; border-radius: 8px;
  background: var(--soft); font-weight: 600;
}
.status p { flex: 1; margin: 0; }
.sign {
  flex: none; width: 20px; height: 20px; border: 3px solid #fff; border-top-color: var(--accent); border-radius: 50%;
  animation: turn .9s linear infinite;
}
.error .status { background: #fdeaea; color: #a31621; }
.error .sign {
  display: grid; place-items: center; border: 0; background: #a31621; color: #fff; font-size: 14px; animation: none;
}
.error .sign::after { content: "!"; }
button {
  display: none; flex: none; min-height: 36px; padding: 0 14px; border: 0; border-radius: 6px;
  background: #a31621; color: #fff; font: inherit; cursor: pointer;
}
.error button { display: block; }
.bars { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8px; margin-top: 14px; }
.bars i { height: 4px; border-radius: 2px; background: #d9e1ee; transition: background .18s; }
.bars i.lit { background: var(--accent); }
@keyframes turn { to { transform: rotate(1turn); } }
@media (prefers-reduced-motion: reduce) { .sign { animation-duration: 3s; } }
</style>
</head>
<body>
<main>
<div class="brand">
<div class="mark" aria-hidden="true">O</div>
<div><strong>Orvela POS</strong><span>${t(profiles[targetMode].name)}</span></div>
</div>
<p class="eyebrow">${t(["Transition sécurisée", "One moment", "Um momento"])}</p>
<h1>${title}</h1>
<p class="description">${t(profiles[targetMode].description)}</p>
<div class="status" role="status">
<span class="sign" aria-hidden="true"></span><p>${t(statusTexts.PREPARING)}</p><button type="button">${t(["Fermer", "Close", "Fechar"])}</button>
</div>
<div class="bars" aria-hidden="true"><i class="lit"></i><i></i><i></i></div>
</main>
<script>
const statusTexts = ${JSON.stringify(stages)};
const barsLit = ${JSON.stringify(barsLit)};
const status = document.querySelector(".status p");
let slowStart;
function awaitNextStage() {
  if (${purpose === "startup"}) slowStart = setTimeout(() => { status.textContent = ${JSON.stringify(t(slowStart))}; }, ${slowStartMs});
}
awaitNextStage();
document.querySelector("button").addEventListener("click", () => window.close());
window.__setRuntimeStage = (given) => {
  const stage = Object.hasOwn(statusTexts, given) ? given : "PREPARING";
  status.textContent = statusTexts[stage];
  clearTimeout(slowStart);
  if (stage !== "READY" && stage !== "ERROR") awaitNextStage();
  document.body.classList.toggle("error", stage === "ERROR");
  document.querySelectorAll(".bars i").forEach((bar, index) => bar.classList.toggle("lit", index < barsLit[stage]));
};
</script>
</body>
</html>
`;
}
