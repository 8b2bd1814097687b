import { saveTextFile } from "../../shell/save-file.ts";

/** Saves rows of finished cells as "<name>-<today in UTC>.csv". */
export function downloadCsv(name: string, rows: readonly (readonly string[])[]): Promise<void> {
  const today = new Date().toISOString().slice(0, 10);
  return saveTextFile(`${name}-${today}.csv`, rows.map((cells) => cells.join(";")).join("\n"));
}
