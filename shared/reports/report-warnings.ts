// The notes that the service writes into a report. The pages recognise them by pieces of their wording.

export const PROFIT_ESTIMATED_WARNING =
  "Le profit est estimé avec le coût d'achat actuel pour les lignes sans coût historique capturé à la vente.";
/**
 * Lacks "avec le coût" right after "estimé", which is what keeps it from being taken for the note
 * above.
 */
export const PROFIT_MIXED_ESTIMATED_WARNING =
  "Le profit est estimé, car certaines lignes anciennes n'ont pas de coût historique capturé à la vente.";
export const CREDIT_SETTLEMENT_WARNING =
  "Les ventes faites à crédit et les remboursements de crédit client sont séparés: les règlements proviennent de CustomerCreditMovement.";
/**
 * Also recognised by `isCashCalendarWarning` and `mentionsCash`, so a new wording must keep the
 * pieces that all three look for.
 */
export const CASH_SESSION_CALENDAR_WARNING =
  "Le résumé caisse par période calendrier additionne les sessions ouvertes ou fermées dans la période; une clôture Z exacte doit cibler une session.";
export const RETURN_DISCOUNT_PRECISION_NOTE =
  "Les remises et promotions retournées sont calculées au prorata de la ligne vendue lorsque le retour est partiel.";

/**
 * Pieces must be in lower case, because the text is lowered before the search. A note matches when
 * it holds all pieces of an entry, and the first such entry wins.
 */
const warningPieces = [
  { kind: "profitEstimated", pieces: ["profit est estimé avec le coût"] },
  { kind: "profitMixed", pieces: ["profit est estimé", "lignes anciennes"] },
  { kind: "creditSettlement", pieces: ["customercreditmovement"] },
  { kind: "cashCalendar", pieces: ["résumé caisse", "période calendrier"] },
  { kind: "returnPrecision", pieces: ["remises et promotions retournées"] },
] as const;

/** Which of the five notes a text is; undefined for any other text. */
export function reportWarningKind(text: string) {
  const lowerCase = text.toLowerCase();
  return warningPieces.find(({ pieces }) => pieces.every((piece) => lowerCase.includes(piece)))?.kind;
}

/**
 * Either piece is enough here, and case counts, as in the capital Z.
 */
export const isCashCalendarWarning = (text: string): boolean =>
  text.includes("clôture Z exacte") || text.includes("période calendrier additionne les sessions");

/**
 * Looks for the bare letters, so a longer word such as "encaissement" counts too.
 */
export const mentionsCash = (text: string): boolean => text.toLowerCase().includes("caisse");
