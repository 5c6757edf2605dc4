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

// The columns of held and paid-out money, alike in a file and on paper.

export interface EscrowExportColumn<Row> {
  header: string;
  value: (row: Row) => string;
  align?: 'right';
  nowrap?: true;
}

export interface EscrowExportFormat {
  when: (iso: string | null) => string;
  money: MoneyText;
}

const column = <Row>(
  header: string,
  value: (row: Row) => string | null | undefined,
  mark: Pick<EscrowExportColumn<Row>, 'align' | 'nowrap'> = {},
): EscrowExportColumn<Row> => ({ header, value: (row) => value(row) ?? '', ...mark });

const RIGHT = { align: 'right' } as const;
const NOWRAP = { nowrap: true } as const;

const typeText = ({ kind, itemCount }: { kind: string; itemCount: number }) =>
  kind === 'batch' ? `Batch (${itemCount} payments)` : kind === 'collect' ? 'Collect' : 'Goods';

const contentsText = ({ items }: { items: EscrowBatchItem[] }, money: MoneyText) =>
  items.map(({ type, id, amountCents, currency }) => `${type}:${id} ${money(amountCents, currency)}`).join(' | ');

export const escrowHistoryExportColumns = ({
  when,
  money,
}: EscrowExportFormat): EscrowExportColumn<EscrowTransfer>[] => [
  column('When', ({ createdAt }) => when(createdAt), NOWRAP),
  column('Amount', ({ amountCents, currency }) => money(amountCents, currency), RIGHT),
  column('Sent To', ({ destination }) => destination),
  column('Queued By', ({ actorName }) => actorName || 'System'),
  column('Type', typeText),
  column('Contents', (row) => contentsText(row, money)),
  column('Status', ({ status }) => escrowTransferStatusLabel(status)),
  column('Failure reason', ({ providerError }) => providerError),
  column('Payment Ref', ({ paymentRef }) => paymentRef, NOWRAP),
  column('Sale ID', ({ saleId }) => saleId, NOWRAP),
];

export const escrowPayoutExportColumns = ({
  when,
  money,
}: EscrowExportFormat): EscrowExportColumn<PayoutLedgerRow>[] => [
  column('When', ({ dateIso }) => when(dateIso), NOWRAP),
  column('Reference', ({ reference }) => reference, NOWRAP),
  column('Customer', ({ customerName }) => customerName),
  column('Type', ({ kind }) => (kind === 'collect' ? 'Collect' : 'Goods')),
  column('Amount', ({ grossCents }) => money(grossCents), RIGHT),
  column('Store share', ({ netCents }) => money(netCents), RIGHT),
  column('Status', ({ stateLabel }) => stateLabel),
  column('Payout status', ({ escrowStatus }) => escrowStatus),
  column('Contents', ({ items }) =>
    items
      .map(({ productName, selectedQuantity, quantity }) => `${productName} x${selectedQuantity || quantity}`)
      .join(' | '),
  ),
];

export const escrowActivityExportColumns = ({
  when,
  money,
}: EscrowExportFormat): EscrowExportColumn<EscrowActivityEvent>[] => [
  column('When', ({ createdAt }) => when(createdAt), NOWRAP),
  column('Status', ({ eventType }) => escrowActivityLabel(eventType)),
  column('By', ({ actorName }) => actorName || 'System'),
  column('Amount', ({ amountCents }) => (amountCents === null ? '' : money(amountCents)), RIGHT),
  column('Type', typeText),
  column('Contents', (row) => contentsText(row, money)),
  column('Details', (row) => escrowActivityDetailText(row, money)),
  column('Payment Ref', ({ paymentRef }) => paymentRef, NOWRAP),
  column('Sale ID', ({ saleId }) => saleId, NOWRAP),
];
