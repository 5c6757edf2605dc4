import { nowIso } from '@/lib/dates/time';
import { WALK_IN_RECEIPT_NAME } from '@/lib/receipts/receipt-rules';
import { isRecord } from '@/lib/values/guards';
import { type FiscalEvent, isFiscalStamped, isReprintFlagged, readFiscalEvent } from './event';
import { type FiscalSeller, normalizeFiscalMode } from './mode';
import { type EvatStampFields, synthesizeSimulatorEvatFields } from './simulator';

export const EVAT_PENDING_BANNER = 'EVAT STAMP PENDING — GRA QR not ready';
export const EVAT_SIMULATOR_BANNER = 'SIMULATOR — not a GRA invoice';
export const EVAT_BLOCK_TITLE = 'EVAT RECEIPT INFORMATION';
export const EVAT_PREVIEW_PENDING_HINT = 'Tap to preview QR';
export const EVAT_PREVIEW_QR_HINT = 'Tap to preview pending';
export const EVAT_WALK_IN_CUSTOMER_TIN = 'C0000000000';

const LABEL_WIDTH = 18;
const PREVIEW_SEED = 'simulator-preview';

/** The e-VAT block of a receipt: the same for paper, page and screen. */
export interface EvatReceiptView {
  kind: 'off' | 'pending' | 'stamped';
  simulator: boolean;
  /** A made-up stamp for a sale that has none yet. A screen may flip it to the pending look. */
  previewToggle: boolean;
  pendingBanner: string | null;
  simulatorBanner: string | null;
  blockLines: string[];
  qrPayload: string | null;
  reprintNeeded: boolean;
}

export interface EvatViewOptions {
  outletMode?: string | null;
  previewSeed?: string | null;
  /** The receipt, or any record of the sale with its items. */
  sale?: unknown;
  seller?: FiscalSeller | null;
  tradingName?: string | null;
}

export type SimulatorPreviewDisplay = 'qr' | 'pending';

type MaybeEvent = FiscalEvent | null | undefined;

const NO_BLOCK: EvatReceiptView = {
  kind: 'off',
  simulator: false,
  previewToggle: false,
  pendingBanner: null,
  simulatorBanner: null,
  blockLines: [],
  qrPayload: null,
  reprintNeeded: false,
};

const line = (label: string, value: string | number) => label.padEnd(LABEL_WIDTH) + value;

/** A line of the block, for a screen that is too narrow for it in one piece. */
export const splitEvatLine = (text: string): [label: string, value: string] =>
  text === EVAT_BLOCK_TITLE ? [text, ''] : [text.slice(0, LABEL_WIDTH).trimEnd(), text.slice(LABEL_WIDTH)];

export function evatSellerLines(seller?: FiscalSeller | null, tradingName?: string | null): string[] {
  const tin = seller?.tin?.trim();
  if (!tin) return [];
  const name = seller?.legalName?.trim() || tradingName?.trim();
  return [...(name ? [line('SELLER:', name)] : []), line('SELLER TIN:', tin)];
}

/** For GRA the buyer is the walk-in customer, whoever bought. */
function customerLines(event: MaybeEvent): string[] {
  const invoice = event?.invoice_number?.trim();
  return [
    line('CUSTOMER:', WALK_IN_RECEIPT_NAME),
    line('CUSTOMER TIN:', EVAT_WALK_IN_CUSTOMER_TIN),
    ...(invoice ? [line('INVOICE NO:', invoice)] : []),
  ];
}

export const evatStampedCustomerLines = (event: MaybeEvent): string[] =>
  isFiscalStamped(event) ? customerLines(event) : [];

export function printedSaleLineCount(sale: unknown): number {
  if (!isRecord(sale)) return 0;
  const countOf = (holder: unknown) => (isRecord(holder) && Array.isArray(holder.items) ? holder.items.length : 0);
  return countOf(sale) || countOf(sale.transaction);
}

export const isSimulatorMode = (event: MaybeEvent, outletMode?: string | null): boolean =>
  (normalizeFiscalMode(event?.mode) ?? normalizeFiscalMode(outletMode)) === 'simulator';

/** "17/12/2025, 14:05:09" in Accra, whose clocks show UTC all year. */
export function formatEvatStampDate(value?: string | number | Date | null): string {
  if (!value) return '';
  const at = new Date(value);
  if (Number.isNaN(at.getTime())) return String(value);
  return at.toISOString().replace(/^(\d+)-(\d+)-(\d+)T(.{8}).*/, '$3/$2/$1, $4');
}

export const hasEvatPrintSafeFields = (event: MaybeEvent): boolean =>
  Boolean(
    event?.sdc_id && event.receipt_number && event.internal_data && event.signature && event.mrc && event.qr_payload,
  );

export const nextSimulatorPreviewDisplay = (display: SimulatorPreviewDisplay): SimulatorPreviewDisplay =>
  display === 'qr' ? 'pending' : 'qr';

/** A customer must never wonder which of two codes is the tax stamp. */
export const shouldPrintTxnQr = (_receipt?: unknown): boolean => false;

/** Only the simulator fills gaps: a real stamp shows what came, even when that is little. */
function stampFields(event: FiscalEvent, simulator: boolean): EvatStampFields {
  if (simulator && !hasEvatPrintSafeFields(event)) {
    const seed = event.id || event.invoice_number || event.sale_id || event.return_id || event.credit_note_id;
    return synthesizeSimulatorEvatFields(seed || PREVIEW_SEED, {
      lineItemCount: event.line_item_count,
      stampedAt: event.stamped_at,
    });
  }
  return {
    sdc_id: event.sdc_id ?? '',
    receipt_number: event.receipt_number ?? '',
    internal_data: event.internal_data ?? '',
    signature: event.signature ?? '',
    mrc: event.mrc ?? '',
    stamped_at: event.stamped_at || nowIso(),
    line_item_count: event.line_item_count ?? 0,
    qr_payload: event.qr_payload ?? '',
  };
}

export function resolveEvatReceiptView(
  event: MaybeEvent,
  evatOn: boolean,
  { outletMode, previewSeed, sale, seller, tradingName }: EvatViewOptions = {},
): EvatReceiptView {
  if (!event && !evatOn) return NO_BLOCK;
  const simulator = isSimulatorMode(event, outletMode);
  const reprintNeeded = isReprintFlagged(event?.reprint_needed);
  const isStamped = isFiscalStamped(event);
  if (!isStamped && !simulator)
    return { ...NO_BLOCK, kind: 'pending', pendingBanner: EVAT_PENDING_BANNER, reprintNeeded };

  const fields = stampFields(event ?? readFiscalEvent({ id: previewSeed }), simulator);
  const count = simulator && fields.line_item_count <= 0 ? printedSaleLineCount(sale) : fields.line_item_count;
  return {
    kind: 'stamped',
    simulator,
    previewToggle: !isStamped,
    pendingBanner: isStamped ? null : EVAT_PENDING_BANNER,
    simulatorBanner: simulator ? EVAT_SIMULATOR_BANNER : null,
    blockLines: [
      EVAT_BLOCK_TITLE,
      ...evatSellerLines(seller, tradingName),
      ...customerLines(event),
      line('SDC ID:', fields.sdc_id),
      line('RECEIPT NUMBER:', fields.receipt_number),
      line('INTERNAL DATA:', fields.internal_data),
      line('SIGNATURE:', fields.signature),
      line('MRC:', fields.mrc),
      line('DATE & TIME:', formatEvatStampDate(fields.stamped_at)),
      line('LINE-ITEM COUNT:', count),
    ],
    qrPayload: fields.qr_payload,
    reprintNeeded,
  };
}

export function formatEvatPlainText(view: EvatReceiptView, separator = '\n'): string {
  const lines = [view.simulatorBanner, view.previewToggle ? null : view.pendingBanner, ...view.blockLines];
  return lines.map((text) => (text ? text + separator : '')).join('');
}
