import type { Language } from "../../shared/translations/index.ts";
import type { Text } from "../../shared/translations/text.ts";

const places = { fr: 0, en: 1, pt: 2 } as const satisfies Record<Language, number>;

/** For the windows that open before the texts of the shop are loaded, or when these can't be. */
export const textIn = (language: Language, text: Text): string => text[places[language]];
