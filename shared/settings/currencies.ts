// A fixed list, because Node and the browser know different sets of currencies.
export const supportedCurrencyCodes: readonly string[] = `
  AED AFN ALL AMD ANG AOA ARS AUD AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BRL BSD BTN BWP BYN BZD CAD CDF CHF CLP
  CNY COP CRC CUP CVE CZK DJF DKK DOP DZD EGP ERN ETB EUR FJD FKP GBP GEL GHS GIP GMD GNF GTQ GYD HKD HNL HTG HUF IDR
  ILS INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP LKR LRD LSL LYD MAD MDL MGA MKD MMK MNT
  MOP MRU MUR MVR MWK MXN MYR MZN NAD NGN NIO NOK NPR NZD OMR PAB PEN PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD
  SCR SDG SEK SGD SHP SLE SOS SRD SSP STN SYP SZL THB TJS TMT TND TOP TRY TTD TWD TZS UAH UGX USD UYU UZS VES VND VUV
  WST XAF XCD XOF XPF YER ZAR ZMW ZWL
`
  .trim()
  .split(/\s+/);

/**
 * A set, so that a check does not walk through the whole list.
 */
const supported = new Set(supportedCurrencyCodes);

/**
 * Spaces around the code and small letters are accepted, so " eur " passes. The answer says
 * nothing about the form of the value: a caller that stores or compares it has to bring it into
 * capitals itself.
 */
export function isSupportedCurrencyCode(value: string): boolean {
  return supported.has(value.trim().toUpperCase());
}
