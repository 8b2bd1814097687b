import { dayOf } from "../../../shared/days.ts";
import { saveCsvFile } from "../../shell/save-file.ts";

/** Saves rows of finished cells as "<name>-<today>.csv". */
export function downloadCsv(name: string, rows: readonly (readonly string[])[]): Promise<void> {
  return saveCsvFile(`${name}-${dayOf(new Date())}.csv`, rows.map((cells) => cells.join(",")).join("\n"));
}
