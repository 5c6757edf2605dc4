import { isCfaFranc } from '@/lib/money';

let moneyInView: string | null | undefined;

/** Quantities and counts that are shown from now on part their thousands as this money does. */
export function groupAsMoney(currencyCode: string | null | undefined): void {
  moneyInView = currencyCode;
}

/** "1,250", and "1 250" beside francs: there a comma that is typed in a weight is the decimal sign. */
export const inGroups = (text: string, currencyCode = moneyInView): string =>
  isCfaFranc(currencyCode) ? text.replaceAll(',', '\u00a0') : text;
