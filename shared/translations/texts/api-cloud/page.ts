import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["apiCloud.page.eyebrow", "apiCloud.page.eyebrow", "apiCloud.page.eyebrow"],
  title: ["API Cloud", "API Cloud", "API Cloud"],
  description: ["apiCloud.page.description", "apiCloud.page.description", "apiCloud.page.description"],
  backToSettings: ["Retour aux paramètres", "Retour aux paramètres", "Retour aux paramètres"],
} as const satisfies TextTree;
