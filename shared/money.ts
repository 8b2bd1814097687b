const formats = new Map<string, Intl.NumberFormat>();

/**
 * Writes an amount in currency units. A currency without decimals, such as the CFA franc, has them only on request.
 * Formats are kept, because making one costs more than using it, and a table draws hundreds of amounts.
 */
export function currencyFormat(locale: string, currency: string, showsCents: boolean): Intl.NumberFormat {
  const key = `${locale} ${currency} ${showsCents}`;
  const format = formats.get(key) ?? newCurrencyFormat(locale, currency, showsCents);
  formats.set(key, format);
  return format;
}

function newCurrencyFormat(locale: string, currency: string, showsCents: boolean): Intl.NumberFormat {
  try {
    const usual = new Intl.NumberFormat(locale, { style: "currency", currency });
    const hidesCents = (usual.resolvedOptions().maximumFractionDigits ?? 0) < 2;
    if (!showsCents || !hidesCents) return usual;
    return new Intl.NumberFormat(locale, { style: "currency", currency, minimumFractionDigits: 2 });
  } catch {
    // A damaged currency code would otherwise throw while a page is drawn and take the whole window with it.
    return new Intl.NumberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  }
}

/** The exact amount, as on paper: without cents only if it has none and its currency leaves them out. */
export const exactMoney = (cents: number, locale: string, currency: string): string =>
  widenBlanks(currencyFormat(locale, currency, cents % 100 !== 0).format(cents / 100));

/** French groups thousands with a blank so narrow that 18 880 reads as 18880 from where the customer stands. */
export const widenBlanks = (text: string): string => text.replaceAll("\u202f", "\u00a0");
