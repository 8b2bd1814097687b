/*
 * Converts loyalty amounts between cents and whole points at 100 cents a point, so 300 cents are 3
 * points.
 */
import { z } from "zod";
import { AppError } from "../app-error.ts";

export const loyaltyPointValueCents = 100;

const wholeNumber = z.int().nonnegative();

/** Loyalty is spent by whole points only. */
export function loyaltyAmountCentsToPoints(amountCents: number): number {
  // A negative or fractional number of cents fails here, with zod's error instead of an
  // `AppError`.
  const points = wholeNumber.parse(amountCents) / loyaltyPointValueCents;
  // 250 cents would be 2.5 points, which is refused and not rounded.
  if (Number.isInteger(points)) return points;
  throw new AppError("LOYALTY_POINTS_INCREMENT_INVALID", "La fidélité doit être utilisée par point entier.");
}

export const loyaltyPointsToAmountCents = (points: number): number =>
  wholeNumber.parse(points) * loyaltyPointValueCents;
