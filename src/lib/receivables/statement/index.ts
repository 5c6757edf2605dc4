import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { csvMoney } from '@/lib/documents/csv';
import { formatCurrency } from '@/lib/money';
import { signedCents, sumCents } from '@/lib/sales/cents';
import { textSearch } from '@/lib/values/fold';
import { chequeStatus } from '../credit-balance';
import { creditOrderCode } from '../ledger-texts';
import { timeOf } from '../running-balance';
import { statementEntries } from './entries';
import { statementTimeZone } from './period';
import type {
  CustomerStatement,
  CustomerStatementSources,
  StatementPeriod,
  StatementRow,
  StatementRowKind,
} from './records';

export { statementSplitNote } from './entries';
export * from './period';
export type * from './records';

export const PARTIAL_STATEMENT_WARNING =
  'You can only see sales you made. Net purchases, sales totals and order counts here are not the full customer account. Outstanding uses the full balance.';

export interface StatementOptions extends Partial<StatementPeriod> {
  currency: string;
  timeZone?: string | null;
}

/** Opening + sales − returns − payments + refunds + adjustments = closing, whatever the period. */
export function buildCustomerStatement(
  sources: CustomerStatementSources,
  options: StatementOptions,
): CustomerStatement {
  const { currency, from = '', to = '' } = options;
  const { entries, unchargedSales } = statementEntries(sources, currency);
  let rebuiltCents = 0;
  const history = entries.map((entry) => {
    rebuiltCents += entry.effectCents;
    return { ...entry, balanceCents: rebuiltCents };
  });

  const zone = statementTimeZone(options.timeZone);
  const start = from ? timeOf(storeLocalDayBounds(from, zone).startIso) : -Infinity;
  const end = to ? timeOf(storeLocalDayBounds(to, zone).endExclusiveIso) : Infinity;
  const openingCents = history.findLast(({ at }) => timeOf(at) < start)?.balanceCents ?? 0;
  const rows = history.filter(({ at }) => timeOf(at) >= start && timeOf(at) < end);
  const moved = (kind: StatementRowKind) => sumCents(rows, (row) => (row.kind === kind ? row.effectCents : 0));

  const authoritativeBalanceCents = signedCents(sources.savedBalanceCents);
  const differenceCents = rebuiltCents - authoritativeBalanceCents;
  const money = (cents: number) => formatCurrency(Math.abs(cents), currency);
  const warnings = [
    sources.restricted && PARTIAL_STATEMENT_WARNING,
    differenceCents !== 0 &&
      `The records on this device differ from the saved balance by ${money(differenceCents)}. Sync, then look again.`,
    unchargedSales.length > 0 &&
      `Sold on account, but not charged to it: ${unchargedSales.map(({ id }) => creditOrderCode(id)).join(', ')}.`,
  ].filter((warning) => warning !== false);

  return {
    from,
    to,
    lastSyncedAt: sources.lastSyncedAt,
    pendingUploadCount: sources.pendingUploadCount,
    openingCents,
    salesCents: moved('sale'),
    returnsCents: 0 - moved('return'),
    paymentsCents: 0 - moved('payment'),
    refundsCents: moved('refund'),
    adjustmentsCents: moved('adjustment'),
    closingCents: rows.at(-1)?.balanceCents ?? openingCents,
    authoritativeBalanceCents,
    unfinishedCents: sources.unfinishedCents,
    unsuppliedCents: sources.unsuppliedCents,
    differenceCents,
    pendingChequesCents: sumCents(sources.ledger, (row) =>
      row.type === 'cheque' && ['pending', 'deposited'].includes(chequeStatus(row.cheque_details) ?? 'pending')
        ? Math.abs(signedCents(row.amount_cents))
        : 0,
    ),
    restricted: sources.restricted,
    reconciled: warnings.length === 0,
    warnings,
    rows,
  };
}

export const statementDifferenceNeedsReview = (statement: CustomerStatement): boolean =>
  statement.differenceCents !== 0;

export type StatementFilter = 'all' | StatementRowKind | 'cheque' | 'mobile_money';

function passes(row: StatementRow, filter: StatementFilter): boolean {
  if (filter === 'cheque') return row.transaction?.type === 'cheque';
  if (filter === 'mobile_money') return row.method === 'mobile_money' || row.method === 'momo';
  return filter === 'all' || row.kind === filter;
}

export function filterStatementRows(rows: readonly StatementRow[], filter: StatementFilter, query: string) {
  const isFound = textSearch(query);
  const textOf = (row: StatementRow) =>
    [row.title, row.notes, row.orderId, row.at, row.searchText, csvMoney(row.amountCents)].join(' ');
  return rows.filter((row) => passes(row, filter) && (!query.trim() || isFound(textOf(row))));
}
