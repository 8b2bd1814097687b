/*
 * Builds the export in a temporary file beside the destination and renames it into place once it
 * is complete, so a failed read or write leaves an older export there untouched. The manifest is
 * the first line; after it, each log file contributes a heading line with its name, followed by
 * its redacted entries.
 */
import { randomUUID } from "node:crypto";
import { appendFileSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { durableRename } from "../runtime/files.ts";
import { redactTechnicalText, redactTechnicalValue } from "../runtime/log-redaction.ts";

/** Redacts every line once more: the rules may have become stricter since it was written. */
export function writeLogExport(destination: string, logFiles: readonly string[], manifest: object): void {
  const temporary = path.join(path.dirname(destination), `.${path.basename(destination)}.tmp-${randomUUID()}`);
  try {
    // The `wx` flag refuses to write over a file that already exists.
    writeFileSync(temporary, line(manifest), { flag: "wx" });
    for (const file of logFiles) {
      // Accepts both kinds of line ending and drops empty lines, including the one after the final
      // line break.
      const entries = readFileSync(file, "utf8").split(/\r?\n/).filter(Boolean).map(redactLine);
      appendFileSync(temporary, line({ kind: "file", fileName: path.basename(file) }) + entries.join(""));
    }
    durableRename(temporary, destination);
  } catch (error) {
    // With `force`, a temporary file that was never created causes no second error to hide the
    // first.
    rmSync(temporary, { force: true });
    throw error;
  }
}

const line = (value: unknown) => `${JSON.stringify(value)}\n`;

/**
 * A line that is not JSON, such as one cut off halfway, is kept as redacted text, so it neither
 * stops the export nor goes missing from it.
 */
function redactLine(text: string): string {
  let entry: unknown;
  try {
    entry = JSON.parse(text);
  } catch {
    return line({ kind: "unparsed", message: redactTechnicalText(text) });
  }
  return line(redactTechnicalValue(entry));
}
