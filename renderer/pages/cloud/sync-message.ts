import { translateMessage } from "../../../shared/translations/index.ts";
import { activeLanguage } from "../../shell/language.ts";

/** A message of the synchronisation in the reader's language. */
export const syncMessage = (french: string): string => translateMessage(activeLanguage(), french);
