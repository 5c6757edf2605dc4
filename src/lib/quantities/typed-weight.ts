import { isCfaFranc } from '@/lib/money';

/** A quantity that can have decimals. Where money is written "1 250", the comma on a scale's "1,255" is the decimal sign. */
export const typedWeight = (text: string, currencyCode: string | null | undefined): string =>
  isCfaFranc(currencyCode) ? text.replaceAll(',', '.') : text;
