import { formatCurrency } from '@/lib/money';

interface Denominations {
  notes: readonly number[];
  /** In minor units. */
  coins: readonly number[];
  coinSign: string;
}

const CEDI: Denominations = { notes: [200, 100, 50, 20, 10, 5, 2, 1], coins: [50, 20, 10, 5, 1], coinSign: 'p' };
const FRANC: Denominations = { notes: [10000, 5000, 2000, 1000, 500, 100, 50, 25, 10, 5, 1], coins: [], coinSign: '' };
const OTHER: Denominations = { notes: [100, 50, 20, 10, 5, 1], coins: [50, 20, 10, 5, 1], coinSign: 'c' };

const BY_CURRENCY: Record<string, Denominations> = {
  GHS: CEDI,
  NGN: { notes: [1000, 500, 200, 100, 50, 20, 10, 5, 1], coins: [50], coinSign: 'k' },
  XOF: FRANC,
  XAF: FRANC,
};

const denominationsOf = (currency: string) => BY_CURRENCY[currency] ?? OTHER;

/** The notes and coins to hand back, largest first: label to count. */
export function calculateChangeBreakdown(changeCents: number, currency = 'GHS'): Map<string, number> {
  const { notes, coins, coinSign } = denominationsOf(currency);
  const pieces = [
    ...notes.map((note) => ({ cents: note * 100, label: formatCurrency(note * 100, currency).replace(/\.00$/, '') })),
    ...coins.map((cents) => ({ cents, label: `${cents}${coinSign}` })),
  ];
  const counts = new Map<string, number>();
  let left = Math.round(changeCents);
  for (const { cents, label } of pieces) {
    if (cents > left) continue;
    counts.set(label, Math.floor(left / cents));
    left %= cents;
  }
  return counts;
}

const MOST_NOTES = 8;

/** What a customer is likely to hand over: the amount rounded up to each note of which a few pay it. */
export function likelyCashAmounts(dueCents: number, currency: string, most: number): number[] {
  const roundedUp = denominationsOf(currency)
    .notes.filter((note, index) => index === 0 || note * 100 * MOST_NOTES >= dueCents)
    .map((note) => Math.ceil(dueCents / (note * 100)) * note * 100);
  return [...new Set(roundedUp)]
    .filter((cents) => cents > dueCents)
    .sort((a, b) => a - b)
    .slice(0, most);
}
