import { csvCell } from "../../../shared/csv.ts";

export interface PromotionCodeCsv {
  fileName: string;
  content: string;
  includesPlainCodes: boolean;
}

interface CsvCode {
  /** Known only at the moment of generation. */
  code?: string;
  codeMasked: string;
  expiresAt: Date;
  maxRedemptions: number;
}

const header = "code,codeMasked,promotionName,batchName,expiresAt,maxRedemptions";

export function buildCsv(promotionName: string, batchName: string, codes: readonly CsvCode[]) {
  const lines = codes.map(({ code, codeMasked, expiresAt, maxRedemptions }) =>
    [code, codeMasked, promotionName, batchName, expiresAt.toISOString(), maxRedemptions].map(csvCell).join(","),
  );
  return {
    fileName: `${batchName.replaceAll(/\s+/g, "-").toLowerCase()}.csv`,
    content: `${header}\n${lines.join("\n")}`,
  };
}
