// The tills of a store share their receipt, except for the paper width: that belongs to each till's printer.
import { readJson, recordOrEmpty } from "../../../shared/settings/fields.ts";
import { parseReceiptConfigJson, type ReceiptConfig } from "../../../shared/settings/receipt-config.ts";

export const receiptConfigForSync = (storedJson: string | null): string => withWidth(storedJson, undefined);

export const mergeSyncedReceiptConfig = (receivedJson: string, storedJson: string | null): string =>
  withWidth(receivedJson, parseReceiptConfigJson(storedJson).appearance.width);

function withWidth(json: string | null, width: ReceiptConfig["appearance"]["width"] | undefined): string {
  const config = recordOrEmpty(readJson(json));
  return JSON.stringify({ ...config, appearance: { ...recordOrEmpty(config.appearance), width } });
}
