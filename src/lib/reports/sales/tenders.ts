import { formatTenderMethod } from '../sale-rules';
import { addUp, type DayTotal, largestFirst } from './totals';

export interface TenderRow {
  label: string;
  txCount: number;
  netCents: number;
}

/** Each sale whole under the tender it was rung up with, as in the day close. Spellings of one tender come together. */
export function tenderMix(totals: readonly DayTotal[]): TenderRow[] {
  const tenders = new Map<string, TenderRow>();
  for (const { method, isReturn, txCount, netCents } of totals) {
    const label = formatTenderMethod(method);
    if (!isReturn) addUp(tenders, label, { label, txCount, netCents }, ['txCount', 'netCents']);
  }
  return largestFirst(tenders.values());
}
