import type { TextTree } from "../../text.ts";

export const interfaceTexts = {
  fullscreenTitle: ["Navigation plein écran", "Navigation plein écran", "Navigation plein écran"],
  fullscreenDescription: [
    "Choisissez les pages où la barre latérale se masque automatiquement pour maximiser l’espace de travail.",
    "Choisissez les pages où la barre latérale se masque automatiquement pour maximiser l’espace de travail.",
    "Choisissez les pages où la barre latérale se masque automatiquement pour maximiser l’espace de travail.",
  ],
  sessionTitle: ["Sécurité de session", "Sécurité de session", "Sécurité de session"],
  sessionDescription: [
    "Le délai par défaut verrouille l’utilisateur sans fermer la session de caisse. Une fiche utilisateur peut définir un délai individuel. La durée absolue exige une nouvelle connexion.",
    "Le délai par défaut verrouille l’utilisateur sans fermer la session de caisse. Une fiche utilisateur peut définir un délai individuel. La durée absolue exige une nouvelle connexion.",
    "Le délai par défaut verrouille l’utilisateur sans fermer la session de caisse. Une fiche utilisateur peut définir un délai individuel. La durée absolue exige une nouvelle connexion.",
  ],
  idleTimeout: ["Délai d’inactivité par défaut (minutes)", "Délai d’inactivité par défaut (minutes)", "Délai d’inactivité par défaut (minutes)"],
  absoluteTimeout: ["Durée maximale de session (minutes)", "Durée maximale de session (minutes)", "Durée maximale de session (minutes)"],
  keyboardTitle: ["Clavier tactile", "Clavier tactile", "Clavier tactile"],
  keyboardDescription: ["Active ou désactive le clavier tactile docké sur ce poste.", "Active ou désactive le clavier tactile docké sur ce poste.", "Active ou désactive le clavier tactile docké sur ce poste."],
  enableKeyboard: ["Activer le clavier tactile", "Activer le clavier tactile", "Activer le clavier tactile"],
  enableKeyboardDescription: ["Affiche le clavier tactile pour les champs de saisie et le scanner manuel.", "Affiche le clavier tactile pour les champs de saisie et le scanner manuel.", "Affiche le clavier tactile pour les champs de saisie et le scanner manuel."],
  layoutTitle: ["Disposition du clavier tactile", "Disposition du clavier tactile", "Disposition du clavier tactile"],
  layoutDescription: ["Ordre des lettres du clavier tactile docké quand il est activé.", "Ordre des lettres du clavier tactile docké quand il est activé.", "Ordre des lettres du clavier tactile docké quand il est activé."],
  layoutAria: ["Disposition du clavier tactile", "Disposition du clavier tactile", "Disposition du clavier tactile"],
  qwertyDescription: ["Disposition internationale, recommandée par défaut.", "Disposition internationale, recommandée par défaut.", "Disposition internationale, recommandée par défaut."],
  azertyDescription: ["Disposition francophone pour les équipes habituées au clavier AZERTY.", "Disposition francophone pour les équipes habituées au clavier AZERTY.", "Disposition francophone pour les équipes habituées au clavier AZERTY."],
} as const satisfies TextTree;
