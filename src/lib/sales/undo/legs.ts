import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { sumCents, wholeCents } from '../cents';
import type { WayBack } from '../tenders';

// What became of the value of an undo, as its record keeps it.

/** Begins the key of store credit that an undo put on an older debt. */
export const UNDO_CREDIT_KEY = 'undo:';

/** How a refund is paid that a manager fetches from elsewhere: it never was in the drawer, and isn't missing there. */
export const BROUGHT_CASH = 'brought_cash';

export const REFUND_WAYS: Readonly<Record<string, string>> = {
  cash: 'cash',
  [BROUGHT_CASH]: 'cash',
  momo: 'mobile money',
  card: 'card',
  transfer: 'bank transfer',
} satisfies Record<WayBack | typeof BROUGHT_CASH, string>;

export const isWayBack = (method: string): boolean => method !== BROUGHT_CASH && Object.hasOwn(REFUND_WAYS, method);

export interface UndoLeg {
  kind: string;
  method: string | null;
  amountCents: number;
}

export const legCents = (legs: readonly UndoLeg[], ...kinds: string[]): number =>
  sumCents(legs, (leg) => (kinds.includes(leg.kind) ? wholeCents(leg.amountCents) : 0));

/** The kinds that lower what the undone sale itself owes. */
export const OWN_DEBT_KINDS = ['this_sale_debt', 'debt_reduction', 'cancel_cheque'];

/** From the metadata or the source of a return or a cancelled order. Null for one that lists none. */
export function readUndoLegs(stored: unknown): UndoLeg[] | null {
  const outer = readRecord(stored);
  const records = [outer, readRecord(outer?.source)].flatMap((record) => [record, readRecord(record?.undo)]);
  const legs = records.map((record) => readRecord(record?.undoLegs)?.money).find(Array.isArray);
  if (!legs) return null;
  return legs.filter(isRecord).map((leg) => ({
    kind: String(leg.kind),
    method: typeof leg.method === 'string' ? leg.method : null,
    amountCents: wholeCents(leg.amountCents),
  }));
}

/** Of an order that was called off, where that says what became of its money. A void takes the money out of the books. */
export const cancellationLegs = (lifecycleStatus: unknown, source: unknown): UndoLeg[] | null =>
  wordOf(lifecycleStatus) === 'cancelled' ? readUndoLegs(readRecord(source)?.undo) : null;

/** Out of a drawer. */
export const cashPaidOutCents = (legs: readonly UndoLeg[]): number =>
  legCents(
    legs.filter(({ method }) => method === 'cash' || method === 'cod'),
    'refund',
  );

export const broughtCashCents = (legs: readonly UndoLeg[]): number =>
  legCents(
    legs.filter(({ method }) => method === BROUGHT_CASH),
    'refund',
  );
