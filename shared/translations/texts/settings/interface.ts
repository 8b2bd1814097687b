/*
 * Supplies the wording of the local interface settings, which cover three subjects: pages that
 * hide the sidebar, the time limits of a user's session, and the touch keyboard with its letter
 * layouts. Each leaf is a French, English, Portuguese triple. The tree is exported as
 * interfaceTexts and mounted in settings/index.ts under the key interface.
 */
import type { TextTree } from "../../text.ts";

/**
 * The two time limits have different effects in sessionDescription, and the labels should keep
 * them apart. The idle delay locks the user but leaves the cash session open, and a user record
 * can override it; reaching the maximum length requires a new sign-in. Both labels give the unit
 * as minutes, so a value of 90 means an hour and a half. The layoutTitle and layoutAria texts are
 * equal now but are separate entries, so a change to one does not reach the other.
 */
export const interfaceTexts = {
  fullscreenTitle: ["Navigation plein écran", "Full-screen pages", "Navegação em ecrã inteiro"],
  fullscreenDescription: ["Choisissez les pages où la barre latérale se masque automatiquement pour maximiser l’espace de travail.", "Choose the pages where the sidebar hides by itself to leave more room to work.", "Escolha as páginas em que a barra lateral se oculta automaticamente para dar mais espaço ao trabalho."],
  sessionTitle: ["Sécurité de session", "Session security", "Segurança da sessão"],
  sessionDescription: [
    "Le délai par défaut verrouille l’utilisateur sans fermer la session de caisse. Une fiche utilisateur peut définir un délai individuel. La durée absolue exige une nouvelle connexion.",
    "The default delay locks the user without closing the cash session. A user record can set its own delay. After the maximum length, the user must sign in again.",
    "O tempo predefinido bloqueia o utilizador sem fechar a sessão de caixa. A ficha de um utilizador pode definir um tempo próprio. Atingida a duração máxima, é preciso iniciar sessão novamente.",
  ],
  idleTimeout: ["Délai d’inactivité par défaut (minutes)", "Default idle delay (minutes)", "Tempo de inatividade predefinido (minutos)"],
  absoluteTimeout: ["Durée maximale de session (minutes)", "Maximum session length (minutes)", "Duração máxima da sessão (minutos)"],
  keyboardTitle: ["Clavier tactile", "Touch keyboard", "Teclado tátil"],
  keyboardDescription: ["Active ou désactive le clavier tactile docké sur ce poste.", "Turns the touch keyboard on or off on this workstation.", "Ativa ou desativa o teclado tátil fixo neste posto."],
  enableKeyboard: ["Activer le clavier tactile", "Turn on the touch keyboard", "Ativar o teclado tátil"],
  enableKeyboardDescription: ["Affiche le clavier tactile pour les champs de saisie et le scanner manuel.", "Shows the touch keyboard for input fields and for typing in the scanner field.", "Apresenta o teclado tátil nos campos de introdução e no leitor manual."],
  layoutTitle: ["Disposition du clavier tactile", "Touch keyboard layout", "Disposição do teclado tátil"],
  layoutDescription: ["Ordre des lettres du clavier tactile docké quand il est activé.", "Order of the letters on the touch keyboard when it is on.", "Ordem das letras do teclado tátil fixo quando está ativado."],
  layoutAria: ["Disposition du clavier tactile", "Touch keyboard layout", "Disposição do teclado tátil"],
  qwertyDescription: ["Disposition internationale, recommandée par défaut.", "International layout, recommended by default.", "Disposição internacional, recomendada por predefinição."],
  azertyDescription: ["Disposition francophone pour les équipes habituées au clavier AZERTY.", "French layout, for teams used to an AZERTY keyboard.", "Disposição francófona para as equipas habituadas ao teclado AZERTY."],
} as const satisfies TextTree;
