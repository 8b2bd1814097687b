// The rules that the payloads of every subsystem share.
import { z } from "zod";
import { longestSearch } from "../../shared/searchable.ts";
import { AppError } from "./errors.ts";

// Some forms tell the user the first failed rule. The schema library's own texts are written for programmers.
z.config({ customError: describeIssue });

function describeIssue(issue: z.core.$ZodRawIssue): string {
  if (issue.code === "too_big" && issue.origin === "string") {
    return `Un texte est trop long : ${issue.maximum} caractères au maximum.`;
  }
  if (issue.code === "too_small" && issue.origin === "string" && issue.minimum > 1) {
    return `Un texte est trop court : ${issue.minimum} caractères au minimum.`;
  }
  if (issue.code === "too_big" && issue.origin === "array") {
    return `Une liste est trop longue : ${issue.maximum} éléments au maximum.`;
  }
  const isMissing = issue.input === undefined || issue.input === null || issue.input === "";
  return isMissing ? "Veuillez remplir les champs obligatoires." : "Une valeur saisie n’est pas valide.";
}

export const tokenSchema = z.string().min(20);
export const authSchema = z.object({ token: tokenSchema });
export const idSchema = z.string().min(1);
/** An id that becomes null when it is omitted. */
export const optionalIdSchema = z.string().trim().min(1).nullable().default(null);
/** A time in UTC, ending in Z. */
export const instantSchema = z.iso.datetime().transform((text) => new Date(text));

export const requiredText = (label: string, maxLength = 180) =>
  z.string().trim().min(1, `${label} est obligatoire.`).max(maxLength);
export const optionalText = (maxLength = 500) => z.string().trim().max(maxLength).nullish();
/** An optional text that becomes null when it is omitted or empty. */
export const clearedText = (maxLength: number) => optionalText(maxLength).transform((text) => text || null);

/** The largest amount that a form may send. Thousands of them still add up exactly. */
export const maxAmountCents = 10 ** 12;
/** Whole cents, 0 or more. */
export const moneySchema = z.int().min(0).max(maxAmountCents);
export const quantitySchema = z.int().positive();

/** A filter of a list: one of these values, or "ALL". */
export const choiceFilter = <const Values extends readonly [string, ...string[]]>(values: Values) =>
  z.enum([...values, "ALL"]).default("ALL");

/** What a list is searched for. */
export const searchTextSchema = z
  .string()
  .trim()
  .transform((text) => text.slice(0, longestSearch));

/** The fields that choose a page of a list, to be spread into its schema. */
export const paging = (defaultPageSize: number, maxPageSize: number) => ({
  page: z.int().min(1).default(1),
  pageSize: z.int().min(1).max(maxPageSize).default(defaultPageSize),
});

export const pageWindow = ({ page, pageSize }: { page: number; pageSize: number }) => ({
  take: pageSize,
  skip: Math.min((page - 1) * pageSize, Number.MAX_SAFE_INTEGER),
});

/** An empty list has one page. */
export const pageCount = (total: number, pageSize: number): number => Math.max(1, Math.ceil(total / pageSize));

/** Parses a form's payload, or throws the form's error code with the message of the first failed rule. */
export function parseForm<T>(schema: z.ZodType<T>, input: unknown, code: string, message: string): T {
  const parsed = schema.safeParse(input);
  if (parsed.success) return parsed.data;
  throw new AppError(code, parsed.error.issues[0]?.message || message);
}

/** The number of matches on all pages. A page that is not full is the last one, so they need not be searched again. */
export function totalOfPages(
  found: number,
  { take, skip }: { take: number; skip: number },
  count: () => number,
): number {
  return found < take && (found > 0 || skip === 0) ? skip + found : count();
}
