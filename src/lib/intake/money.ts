import { plainQuantityText } from '@/lib/quantities/typed';

const MONEY = /^\d+(\.\d{1,6})?$/;

/** "1,200.50", "9,50" and "1 250" as numbers; null for whatever else a cell may hold. */
export function readMoney(text: string): number | null {
  const plain = plainQuantityText(text.replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, ''));
  const amount = Number(plain);
  return MONEY.test(plain) && amount <= 1_000_000_000 ? amount : null;
}

/** To two decimals, halves up. */
export const toCentsPrecision = (amount: number): number => Math.round((amount + Number.EPSILON) * 100) / 100;

/** What a price for one level of a pack comes to for another. */
export function proportionalMoney(text: string, basisFactor: number, factor: number): number | null {
  const amount = readMoney(text);
  return amount === null || basisFactor <= 0 ? null : toCentsPrecision((amount * factor) / basisFactor);
}
