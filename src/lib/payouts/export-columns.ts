/*
 * Defines the columns for three exports: transfers, ledger rows and activity events. Each function
 * takes the outlet's format and returns an ordered list of columns, whose `value` turns one row
 * into text. Amount columns carry a second header and value for files, where a plain number under
 * a header with the currency replaces the formatted text. The order in each list is the order of
 * the columns, and nothing here keeps state.
 */
import { csvMoney } from '@/lib/documents/csv';
import { escrowActivityDetailText } from './activity-words';
import {
  type EscrowActivityEvent,
  type EscrowBatchItem,
  type EscrowTransfer,
  escrowActivityLabel,
  escrowTransferStatusLabel,
  type MoneyText,
} from './history';
import type { PayoutLedgerRow } from './ledger';

// The columns of held and paid-out money, in a file and on paper.

export interface EscrowExportColumn<Row> {
  header: string;
  value: (row: Row) => string;
  align?: 'right';
  nowrap?: true;
  /** Takes the place of both in a file: a spreadsheet can't add up "₵364.38". */
  inFile?: { header: string; value: (row: Row) => string };
}

/**
 * How one outlet writes times and money. `currency` names the unit in file headers and decides
 * which amounts may stand there as plain numbers.
 */
export interface EscrowExportFormat {
  when: (iso: string | null) => string;
  money: MoneyText;
  /** The outlet's. */
  currency: string;
}

/**
 * Turns null and undefined into '', so a cell never reads "null" and `value` can promise a string.
 */
const column = <Row>(
  header: string,
  value: (row: Row) => string | null | undefined,
  mark: Pick<EscrowExportColumn<Row>, 'align' | 'nowrap'> = {},
): EscrowExportColumn<Row> => ({ header, value: (row) => value(row) ?? '', ...mark });

const NOWRAP = { nowrap: true } as const;

/**
 * Makes both forms of an amount from one `amountOf`, so paper and file can't take their cents from
 * different fields.
 */
function amountColumn<Row>(
  header: string,
  { money, currency }: EscrowExportFormat,
  amountOf: (row: Row) => { cents: number | null; currency?: string | null },
): EscrowExportColumn<Row> {
  const text = (row: Row) => {
    const { cents, currency: own } = amountOf(row);
    // No amount leaves the cell empty; 0 is an amount and is written out.
    return cents === null ? '' : money(cents, own);
  };
  const number = (row: Row) => {
    const { cents, currency: own } = amountOf(row);
    // The header names a single currency. An amount in another one therefore keeps its formatted
    // text: in a GHS outlet, a USD row isn't written as a bare number that would be added to the
    // cedis. A row that names no currency is taken to be in the outlet's.
    return cents === null || (own && own !== currency) ? text(row) : csvMoney(cents);
  };
  return { header, value: text, align: 'right', inFile: { header: `${header} (${currency})`, value: number } };
}

/**
 * The item count is told for a batch alone; any kind besides 'batch' and 'collect' reads as goods.
 */
const typeText = ({ kind, itemCount }: { kind: string; itemCount: number }) =>
  kind === 'batch' ? `Batch (${itemCount} payments)` : kind === 'collect' ? 'Collect' : 'Goods';

/**
 * Puts all payments of a row into one cell, parted by " | ", each with its own currency.
 */
const contentsText = ({ items }: { items: EscrowBatchItem[] }, money: MoneyText) =>
  items.map(({ type, id, amountCents, currency }) => `${type}:${id} ${money(amountCents, currency)}`).join(' | ');

export const escrowHistoryExportColumns = (format: EscrowExportFormat): EscrowExportColumn<EscrowTransfer>[] => [
  column('When', ({ createdAt }) => format.when(createdAt), NOWRAP),
  amountColumn('Amount', format, ({ amountCents, currency }) => ({ cents: amountCents, currency })),
  column('Sent To', ({ destination }) => destination),
  column('Queued By', ({ actorName }) => actorName || 'System'),
  column('Type', typeText),
  column('Contents', (row) => contentsText(row, format.money)),
  column('Status', ({ status }) => escrowTransferStatusLabel(status)),
  column('Failure reason', ({ providerError }) => providerError),
  column('Payment Ref', ({ paymentRef }) => paymentRef, NOWRAP),
  column('Sale ID', ({ saleId }) => saleId, NOWRAP),
];

/**
 * These rows have no currency field, so their amounts are always plain numbers in a file. In the
 * contents a selected quantity of null or 0 gives way to `quantity`; collections have no items and
 * leave that cell empty.
 */
export const escrowPayoutExportColumns = (format: EscrowExportFormat): EscrowExportColumn<PayoutLedgerRow>[] => [
  column('When', ({ dateIso }) => format.when(dateIso), NOWRAP),
  column('Reference', ({ reference }) => reference, NOWRAP),
  column('Customer', ({ customerName }) => customerName),
  column('Type', ({ kind }) => (kind === 'collect' ? 'Collect' : 'Goods')),
  amountColumn('Amount', format, ({ grossCents }) => ({ cents: grossCents })),
  amountColumn('Store share', format, ({ netCents }) => ({ cents: netCents })),
  column('Status', ({ stateLabel }) => stateLabel),
  column('Payout status', ({ escrowStatus }) => escrowStatus),
  column('Contents', ({ items }) =>
    items
      .map(({ productName, selectedQuantity, quantity }) => `${productName} x${selectedQuantity || quantity}`)
      .join(' | '),
  ),
];

/**
 * An event that moved no money has null cents and gets an empty amount, not a zero.
 */
export const escrowActivityExportColumns = (format: EscrowExportFormat): EscrowExportColumn<EscrowActivityEvent>[] => [
  column('When', ({ createdAt }) => format.when(createdAt), NOWRAP),
  column('Status', ({ eventType }) => escrowActivityLabel(eventType)),
  column('By', ({ actorName }) => actorName || 'System'),
  amountColumn('Amount', format, ({ amountCents }) => ({ cents: amountCents })),
  column('Type', typeText),
  column('Contents', (row) => contentsText(row, format.money)),
  column('Details', (row) => escrowActivityDetailText(row, format.money)),
  column('Payment Ref', ({ paymentRef }) => paymentRef, NOWRAP),
  column('Sale ID', ({ saleId }) => saleId, NOWRAP),
];
