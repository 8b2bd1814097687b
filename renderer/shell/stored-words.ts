import { translateStoredWords } from "../../shared/translations/index.ts";
import { activeLanguage } from "./language.ts";

/** A stored text for the screen: in the page's language if the system wrote it, and as it was typed if a person did. */
export const storedWords = (stored: string): string => translateStoredWords(activeLanguage(), stored);
