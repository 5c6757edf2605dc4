/*
 * Turns a built customer statement into three exports: a CSV for the accountant, and a plain text
 * and an HTML copy for the customer. The two customer copies take their wording and figures from
 * customerCopy, so they cannot drift apart, and that helper throws when the statement is not
 * reconciled. The CSV has no such gate and writes its status and warnings as rows instead. Amounts
 * arrive as integer cents, positive when the customer owes, and become text only here.
 */
import { csvMoney, csvText } from '@/lib/documents/csv';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import { formatCurrency } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { paidLaterText } from '../debt-lines';
import { statementDateText } from './period';
import type { CustomerStatement, StatementPeriod, StatementRow } from './records';

/**
 * Supplies what the statement does not hold: names, currency and zone. The customer copies show
 * dates in timeZone, while the CSV passes row.at on unchanged and just names the zone in a row.
 */
export interface StatementHeader {
  name: string;
  id: string;
  outlet: string;
  currency: string;
  timeZone: string;
  /** The outlet's number and address. */
  contact?: string;
}

/**
 * The difference is tested first, so a restricted statement that also fails to match says "Needs
 * review", not "Partial". Other warnings do not alter this text; the CSV lists them in rows of
 * their own.
 */
function statusOf({ differenceCents, restricted }: CustomerStatement): string {
  if (differenceCents !== 0) return 'Needs review';
  return `${restricted ? 'Partial — your sales only' : 'Matches available records'}; not a bank reconciliation`;
}

/** For the accountant: made whatever the statement's state, which it tells. */
export function customerStatementCsv(statement: CustomerStatement, header: StatementHeader): string {
  // Label and value pairs come first, then one row for each warning, an empty row, the column
  // names and the entries. The sign of effectCents picks the column: 2500 gives debit 2500 and
  // credit 0, −2500 gives debit 0 and credit 2500. An entry without an effect has 0 in both, and
  // its size shows only under Face amount.
  const rows = [
    ['Customer statement', header.name],
    ['Customer ID', header.id],
    ['Outlet', header.outlet],
    ['Currency', header.currency],
    ['Timezone', header.timeZone],
    ['Period', statement.from || 'All history', statement.to || 'Present'],
    ['Generated at', new Date().toISOString()],
    ['Last successful outlet sync', statement.lastSyncedAt || 'Unknown'],
    ['Financial records awaiting confirmation', statement.pendingUploadCount],
    ['Opening balance (positive = owes)', csvMoney(statement.openingCents)],
    ['Sales', csvMoney(statement.salesCents)],
    ['Returns', csvMoney(statement.returnsCents)],
    ['Payments received', csvMoney(statement.paymentsCents)],
    ['Refunds paid', csvMoney(statement.refundsCents)],
    ['Net account adjustments', csvMoney(statement.adjustmentsCents)],
    ['Closing balance (positive = owes)', csvMoney(statement.closingCents)],
    ['Current saved balance', csvMoney(statement.authoritativeBalanceCents)],
    ['All-history reconciliation difference', csvMoney(statement.differenceCents)],
    ['Current uncleared cheques (information only)', csvMoney(statement.pendingChequesCents)],
    ['Status', statusOf(statement)],
    ...statement.warnings.map((warning) => ['Warning', warning]),
    [],
    'Date,Type,Reference,Description,Face amount,Debit,Credit,Running balance (positive = owes)'.split(','),
    ...statement.rows.map((row) => [
      row.at,
      row.title,
      row.orderId || row.transaction?.id || row.id,
      row.notes,
      ...[row.amountCents, Math.max(0, row.effectCents), Math.max(0, -row.effectCents), row.balanceCents].map(csvMoney),
    ]),
  ];
  // The leading byte order mark lets spreadsheet programs such as Excel read the text as UTF-8;
  // without it, accented names may come out garbled. The last row gets a line ending too.
  return `\uFEFF${csvText(rows, '\r\n')}\r\n`;
}

/**
 * "Ama & Sons Ltd." becomes "Ama-Sons-Ltd-" and then "Ama-Sons-Ltd". Each run of other characters
 * collapses into a single hyphen, so removing one at either end is enough.
 */
export function statementFileName({ name, id }: Pick<StatementHeader, 'name' | 'id'>, { from, to }: StatementPeriod) {
  const words = name
    .normalize('NFKD')
    .replace(/[^a-z0-9]+/gi, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 55);
  // A name without Latin letters or digits leaves words empty and falls back to "customer"; the
  // end of the id still helps to tell such files apart. Open period ends read "all" and "present".
  return `statement-${words || 'customer'}-${id.slice(-6)}-${from || 'all'}-${to || 'present'}.csv`;
}

/**
 * The words carry the sign, so the amount is printed without it: −500 reads "Store credit" with
 * the money text for 500 cents.
 */
export function statementBalanceText(cents: number, currency: string): string {
  if (cents === 0) return 'Settled';
  return `${cents > 0 ? 'Amount owed' : 'Store credit'} ${formatCurrency(Math.abs(cents), currency)}`;
}

/** What both forms of the customer's copy say. */
function customerCopy(statement: CustomerStatement, { currency, timeZone, contact }: StatementHeader) {
  // Any warning makes reconciled false, so a statement limited to the viewer's own sales is
  // refused here even when its difference is zero.
  if (!statement.reconciled) throw new Error('Resolve the statement review warnings before sharing a customer copy.');
  // This keeps a minus sign, as adjustments may be negative; balance below replaces the sign with
  // words.
  const money = (cents: number) => formatCurrency(cents, currency);
  const balance = (cents: number) => statementBalanceText(cents, currency);
  const { pendingChequesCents: cheques, authoritativeBalanceCents: owed } = statement;
  // An empty result drops the "Owed now" line from foot. That line uses the current saved balance,
  // which can differ from the closing balance of a past period.
  const later = paidLaterText(statement, owed, money);
  return {
    money,
    balance,
    dayOf: (row: StatementRow) => statementDateText(row.at, 'day', timeZone),
    titleOf: (row: StatementRow) => `${row.title}${row.orderId ? ` #${formatShortOrderReference(row.orderId)}` : ''}`,
    head: [
      ['Period', `${statement.from || 'All history'} to ${statement.to || 'Present'}`],
      ['Prepared', `${statementDateText(Date.now(), 'numeric', timeZone)} · ${currency}`],
      ['Opening', balance(statement.openingCents)],
    ] as const,
    totals: [
      ['Sales', money(statement.salesCents)],
      ['Returns', money(statement.returnsCents)],
      ['Payments', money(statement.paymentsCents)],
      ['Refunds paid', money(statement.refundsCents)],
      ['Account adjustments', money(statement.adjustmentsCents)],
      ['Closing', balance(statement.closingCents)],
    ] as const,
    foot: [
      ...(later ? [`Owed now: ${money(owed)}${later}.`] : []),
      ...(cheques ? [`Current uncleared cheques: ${money(cheques)} (not counted as payment until cleared).`] : []),
      `Please contact the outlet with any questions about this statement${contact ? `: ${contact}` : '.'}`,
    ],
  };
}

/**
 * Each entry takes two lines, the second with the balance after it, so the copy reads well without
 * columns. Throws through customerCopy when the statement is not reconciled.
 */
export function customerStatementText(statement: CustomerStatement, header: StatementHeader): string {
  const { money, balance, dayOf, titleOf, head, totals, foot } = customerCopy(statement, header);
  return [
    header.outlet,
    'CUSTOMER STATEMENT',
    header.name,
    ...head.map((pair) => pair.join(': ')),
    '',
    ...statement.rows.flatMap((row) => [
      `${dayOf(row)} · ${titleOf(row)} · ${money(row.amountCents)}`,
      `Balance: ${balance(row.balanceCents)}`,
    ]),
    '',
    ...totals.map((pair) => pair.join(': ')),
    ...foot,
  ].join('\n');
}

export function customerStatementHtml(statement: CustomerStatement, header: StatementHeader): string {
  const { money, balance, dayOf, titleOf, head, totals, foot } = customerCopy(statement, header);
  // Blank for zero and below, so an entry fills at most one of Sold and Paid. An effect of −3000
  // is blank under Sold and, negated, prints 3000 cents under Paid.
  const sideOf = (cents: number) => (cents > 0 ? money(cents) : '');
  return buildStandardReportHtml<StatementRow>({
    title: 'Customer statement',
    subtitle: `${header.outlet} · ${header.name}`,
    meta: head,
    summaryCards: totals.map(([label, value]) => ({ label, value })),
    columns: [
      { header: 'Date', value: dayOf, nowrap: true },
      {
        header: 'Entry',
        // An uncleared cheque, say, is neither yet.
        value: (row) => (row.effectCents === 0 ? `${titleOf(row)} · ${money(row.amountCents)}` : titleOf(row)),
      },
      { header: 'Sold', value: (row) => sideOf(row.effectCents), align: 'right', nowrap: true },
      { header: 'Paid', value: (row) => sideOf(-row.effectCents), align: 'right', nowrap: true },
      { header: 'Balance', value: (row) => balance(row.balanceCents), align: 'right', nowrap: true },
    ],
    rows: statement.rows,
    emptyText: 'Nothing happened on this account in the period.',
    footerNote: foot.join(' '),
    orientation: 'portrait',
  });
}
