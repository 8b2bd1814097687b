import type { z } from "zod";
import { optionalText } from "../access/schemas.ts";
import { AppError } from "../runtime/errors.ts";

/** A text that is cleared by leaving it out or empty. */
export const clearedText = (maxLength: number) => optionalText(maxLength).transform((text) => text || null);

/** What a form sent, or a refusal under the form's own code with the text of the first rule that it breaks. */
export function parseForm<T>(schema: z.ZodType<T>, input: unknown, code: string, message: string): T {
  const parsed = schema.safeParse(input);
  if (parsed.success) return parsed.data;
  throw new AppError(code, parsed.error.issues[0]?.message || message);
}
