import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Sécurité locale", "Sécurité locale", "Sécurité locale"],
  title: ["Accès & sécurité", "Accès & sécurité", "Accès & sécurité"],
  description: ["users.page.description", "users.page.description", "users.page.description"],
  tabsAria: ["users.page.tabsAria", "users.page.tabsAria", "users.page.tabsAria"],
  loadingTitle: ["Chargement sécurité", "Chargement sécurité", "Chargement sécurité"],
  loadingDescription: ["users.page.loadingDescription", "users.page.loadingDescription", "users.page.loadingDescription"],
} as const satisfies TextTree;
