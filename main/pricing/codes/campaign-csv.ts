/*
 * Turns a campaign's codes into a CSV text and a file name, with an empty first cell where the
 * plain code is not known.
 */
import { csvCell } from "../../../shared/csv.ts";
import { localIso } from "../../../shared/days.ts";

export interface PromotionCodeCsv {
  fileName: string;
  content: string;
  includesPlainCodes: boolean;
}

interface CsvCode {
  /** Known only at the moment of generation. */
  code?: string;
  codeMasked: string;
  expiresAt: string;
  maxRedemptions: number;
}

const header = "code,codeMasked,promotionName,batchName,expiresAt,maxRedemptions";

export function buildCsv(promotionName: string, batchName: string, codes: readonly CsvCode[]) {
  // Both names are the same on every line, so they are escaped once.
  const names = [promotionName, batchName].map(csvCell).join(",");
  const lines = codes.map(({ code, codeMasked, expiresAt, maxRedemptions }) =>
    [csvCell(code), csvCell(codeMasked), names, csvCell(localIso(new Date(expiresAt))), csvCell(maxRedemptions)].join(
      ",",
    ),
  );
  // "Soldes  Été" becomes "soldes-été.csv": a run of spaces gives one dash.
  return {
    fileName: `${batchName.replaceAll(/\s+/g, "-").toLowerCase()}.csv`,
    content: `${header}\n${lines.join("\n")}`,
  };
}
