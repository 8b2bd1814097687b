const formulaStart = /^(?:\s*[=+@-]|[\t\r\n])/;
const plainNumber = /^-?\d+(?:[.,]\d+)?$/;

/** One quoted field of a CSV line. A spreadsheet would run a text such as "=1+1": an apostrophe keeps it a text. */
export function csvCell(value: string | number | bigint | boolean | null | undefined): string {
  const text = String(value ?? "");
  const harmless = formulaStart.test(text) && !plainNumber.test(text) ? `'${text}` : text;
  return `"${harmless.replaceAll(/\r\n|\r|\n/g, "\r\n").replaceAll('"', '""')}"`;
}
