import type { TextTree } from "../../text.ts";

export const tabs = {
  aria: ["Sections API Cloud", "Sections API Cloud", "Sections API Cloud"],
  overview: ["Vue d’ensemble", "Vue d’ensemble", "Vue d’ensemble"],
  configuration: ["Connexion", "Connexion", "Connexion"],
  modules: ["Modules", "Modules", "Modules"],
  activity: ["Entrées & sorties", "Entrées & sorties", "Entrées & sorties"],
} as const satisfies TextTree;
