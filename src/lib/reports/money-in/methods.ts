import { TENDERS } from '@/lib/sales/tenders';
import { wordOf } from '@/lib/values/words';
import type { MoneyInEvent, MoneyInMethod } from './types';

type Method = Pick<MoneyInEvent, 'method' | 'methodNotRecorded'>;

const METHOD_OF_NAME = new Map<string, MoneyInMethod>([
  ...Object.entries(TENDERS).flatMap(([id, { money }]) => (money ? [[id, money] as const] : [])),
  ['mobile-money', 'momo'],
  ['momo', 'momo'],
  ['credit_card', 'card'],
  ['debit_card', 'card'],
  ['check', 'cheque'],
]);

/** Ledger rows of older releases, which say that money came and not how. */
const OLDER_PAYMENT_TYPES = ['repayment', 'deposit'];

/** The kinds of ledger rows that are money. */
export const MONEY_LEDGER_TYPES = ['payment', ...METHOD_OF_NAME.keys(), ...OLDER_PAYMENT_TYPES];

/** For a sale that isn't on account. */
export function saleMethod(name: string): Method {
  const method = METHOD_OF_NAME.get(wordOf(name));
  return { method: method ?? 'cash', methodNotRecorded: !method };
}

/** Null for a row that isn't money. */
export function ledgerMethod(type: string): Method | null {
  const name = wordOf(type);
  return MONEY_LEDGER_TYPES.includes(name) ? saleMethod(name === 'payment' ? 'cash' : name) : null;
}
