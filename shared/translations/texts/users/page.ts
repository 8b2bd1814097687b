import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Sécurité locale", "Sécurité locale", "Sécurité locale"],
  title: ["Accès & sécurité", "Accès & sécurité", "Accès & sécurité"],
  description: ["Gérez les comptes, les rôles, les permissions et les appareils du magasin.", "Gérez les comptes, les rôles, les permissions et les appareils du magasin.", "Gérez les comptes, les rôles, les permissions et les appareils du magasin."],
  tabsAria: ["Sections accès et sécurité", "Sections accès et sécurité", "Sections accès et sécurité"],
  loadingTitle: ["Chargement sécurité", "Chargement sécurité", "Chargement sécurité"],
  loadingDescription: ["Lecture des utilisateurs, des rôles et des permissions.", "Lecture des utilisateurs, des rôles et des permissions.", "Lecture des utilisateurs, des rôles et des permissions."],
} as const satisfies TextTree;
