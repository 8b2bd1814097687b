import { AppError } from "../app-error.ts";

/** A service is sold at its own price; nobody changes it at the till. */
export function assertServicePrice(
  product: { kind: string; salePriceCents: number },
  requestedUnitPriceCents: number | null | undefined,
): void {
  const requested = requestedUnitPriceCents ?? product.salePriceCents;
  if (product.kind !== "SERVICE" || requested === product.salePriceCents) return;
  throw new AppError(
    "SERVICE_PRICE_FIXED",
    "Le tarif de ce service est fixé par l’administrateur. Actualisez le service pour appliquer le tarif en vigueur.",
  );
}
