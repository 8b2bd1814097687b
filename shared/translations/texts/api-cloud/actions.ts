import type { TextTree } from "../../text.ts";

export const actions = {
  test: ["Tester connexion", "Tester connexion", "Tester connexion"],
  syncNow: ["Synchroniser maintenant", "Synchroniser maintenant", "Synchroniser maintenant"],
  rotateToken: ["Renouveler le token", "Renouveler le token", "Renouveler le token"],
} as const satisfies TextTree;
