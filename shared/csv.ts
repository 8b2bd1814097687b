const formulaStart = /^(?:\s*[=+@-]|[\t\r\n])/;
const plainNumber = /^-?\d+(?:[.,]\d+)?$/;

/** Quotes one CSV field. A leading apostrophe stops spreadsheets from running a text such as "=1+1" as a formula. */
export function csvCell(value: string | number | bigint | boolean | null | undefined): string {
  const text = String(value ?? "");
  const harmless = formulaStart.test(text) && !plainNumber.test(text) ? `'${text}` : text;
  return `"${harmless.replaceAll(/\r\n|\r|\n/g, "\r\n").replaceAll('"', '""')}"`;
}
