/*
 * Builds the sections that the receipt templates share, as strings of text and printer commands
 * that a template joins in order. A block takes the Slip, or its paper and transaction, reads the
 * figures through the helpers in `../figures` and has the paper fit them to its width. Blocks that
 * have nothing to say mostly return an empty string, so a template can join them without asking
 * first. Alignment is a state of the printer that carries over from one block to the next, so the
 * order in which they are joined matters.
 */
import { ESCPOS } from '@/constants/printing';
import type { FiscalEvent } from '@/lib/fiscal/event';
import type { FiscalMode, FiscalSeller } from '@/lib/fiscal/mode';
import { type EvatReceiptView, formatEvatPlainText, splitEvatLine } from '@/lib/fiscal/receipt-view';
import { payableCents } from '@/lib/money';
import { sumCents } from '@/lib/sales/cents';
import { receiptCash, receiptDiscountCents, receiptNoteLines, receiptTenderAmounts, taxBreakdownOf } from '../figures';
import { receiptPaymentMethodDisplay } from '../ledger-tenders';
import { formatChequeClearanceStatus } from '../payment-labels';
import type { ReceiptAppInfo, ReceiptCustomerInfo, ReceiptData, ReceiptTransaction } from '../receipt-data';
import { RECEIPT_APP_NAME, WALK_IN_RECEIPT_NAME } from '../receipt-rules';
import type { MaybeLine, Paper } from './paper';

export type ReceiptTemplate = 'standard' | 'compact' | 'detailed' | 'kitchen' | 'merchant';

export interface ReceiptFormatOptions {
  template?: ReceiptTemplate;
  timezone?: string | null;
  profileId?: string;
  /** Stretches the lines: 0.5 to 2. */
  scaleFactor?: number;
  /** In place of the first line of thanks. */
  customFooter?: string;
  /** Holds over the receipt's own. */
  fiscal?: FiscalEvent | null;
  evatEnabled?: boolean;
  fiscalMode?: FiscalMode | null;
  fiscalSeller?: FiscalSeller | null;
}

/** What a template lays out. */
export interface Slip {
  /**
   * The parts belong together: `paper` has to be made for the currency of `data`, since its amount
   * lines print the cents of `data` in the paper's own currency.
   */
  data: ReceiptData;
  paper: Paper;
  options: ReceiptFormatOptions;
  evat: EvatReceiptView;
}

const LINE_SPACING_DOTS = 30;
const FIXED_COMMANDS = { center: ESCPOS.ALIGN_CENTER, left: ESCPOS.ALIGN_LEFT, qrCode: ESCPOS.QR_CODE };

/**
 * An empty value comes back as it is, without its label, and paper.lines then drops the whole
 * line.
 */
export const labelled = (label: string, value: MaybeLine): MaybeLine => value && `${label} ${value}`;

/**
 * Goes around finished lines, not into paper.lines or totalLine: those strip control characters
 * and would leave the rest of the command as stray text.
 */
export const bold = (text: string): string => ESCPOS.BOLD_ON + text + ESCPOS.BOLD_OFF;

/**
 * Sets the line spacing with ESC 3 and one byte: a factor of 1.5 gives 30 * 1.5 = 45 dots. The
 * result is held to 0..255 because it must fit that byte. Without a factor, or with 0 or 1, no
 * command is sent and the printer keeps its own spacing.
 */
export function applyScaling(factor?: number): string {
  if (!factor || factor === 1) return '';
  return `\x1b3${String.fromCharCode(Math.min(255, Math.max(0, Math.round(LINE_SPACING_DOTS * factor))))}`;
}

export const getAppInfoLine = (app?: ReceiptAppInfo): string =>
  [app?.name ?? RECEIPT_APP_NAME, app?.platform, app?.channel].filter(Boolean).join(' · ');

/**
 * The caller may pass its profile's command for centring. The section leaves the printer centred,
 * so what follows must set its own alignment.
 */
export function formatAppInfoSection({ paper, data }: Slip, center: string = ESCPOS.ALIGN_CENTER): string {
  const line = getAppInfoLine(data.app);
  return line && center + paper.lines(line) + paper.doubleRule;
}

/**
 * A walk-in shows the name given, if that is more than blanks. Anyone else shows the first of
 * name, institution, phone and email that isn't empty.
 */
export function getCompactCustomerLine(customer?: ReceiptCustomerInfo): string {
  if (!customer || customer.isWalkIn) return customer?.name?.trim() || WALK_IN_RECEIPT_NAME;
  return customer.name || customer.institutionName || customer.phone || customer.email || WALK_IN_RECEIPT_NAME;
}

/**
 * A walk-in gets one line under the heading; for others, facts that are missing take no line.
 */
export function formatCustomerSection({ paper, data: { customer } }: Slip): string {
  const facts =
    !customer || customer.isWalkIn
      ? [getCompactCustomerLine(customer)]
      : [
          customer.name,
          labelled('Org:', customer.institutionName),
          labelled('Dept:', customer.departmentName),
          labelled('Tel:', customer.phone),
          labelled('To:', customer.address),
          customer.email,
          labelled('ID:', customer.id),
        ];
  return paper.lines('CUSTOMER', ...facts) + paper.doubleRule;
}

export const formatReceiptTypeSection = ({ paper, data }: Slip): string =>
  data.receiptType ? paper.lines(data.receiptType.toUpperCase()) + paper.doubleRule : '';

/**
 * The transaction's own tax holds, even when it is 0. Without it, tax is what the total has beyond
 * the items: 11500 less items of 10000 gives 1500. A discount can bring the total below the items,
 * say 9000 against 10000, and the floor then gives 0 and not -1000.
 */
export const taxCentsOf = ({ transaction, items, store }: ReceiptData): number =>
  payableCents(
    transaction.tax_cents ??
      Math.max(0, transaction.total_amount_cents - sumCents(items, (item) => item.subtotal_cents)),
    store.currency_code,
  );

/**
 * The total already has the discount taken off, so it is added back for the first line: a total of
 * 9000 with a discount of 1000 shows items of 10000, then -1000.
 */
export function formatDiscountLine({ paper, data }: Slip): string {
  const cents = receiptDiscountCents(data.transaction);
  if (cents === 0) return '';
  // Above what is taken off it, or the column wouldn't add up.
  return (
    paper.amountLine('Items:', data.transaction.total_amount_cents + cents) + paper.amountLine('Discount:', -cents)
  );
}

/**
 * Named taxes take the place of the single line, so tax is not printed twice. A tax of zero gets
 * no line, but a negative one does.
 */
export function formatTaxLines({ paper, data }: Slip, singleName = 'Tax'): string {
  const breakdown = taxBreakdownOf(data.transaction, paper.currencyCode);
  const taxes = breakdown.length > 0 ? breakdown : [{ name: singleName, cents: taxCentsOf(data) }];
  return taxes.map(({ name, cents }) => (cents !== 0 ? paper.amountLine(`${name}:`, cents) : '')).join('');
}

export const formatAccountNoteLines = (paper: Paper, transaction: ReceiptTransaction): string =>
  (transaction.standing ?? []).map(({ label, cents }) => paper.amountLine(`${label}:`, cents)).join('') +
  paper.lines(...receiptNoteLines(transaction, paper.currencyCode));

/**
 * A null in receivedCents means that there is nothing to show, while a received 0 still prints.
 * Change prints when it is above zero. The status closes the section in every case.
 */
export function formatPaymentInfo(paper: Paper, transaction: ReceiptTransaction): string {
  const clearance = formatChequeClearanceStatus(transaction);
  const { receivedCents, changeCents } = receiptCash(transaction);
  return [
    paper.totalLine('Payment Method:', receiptPaymentMethodDisplay(transaction).toUpperCase()),
    ...receiptTenderAmounts(transaction).map(({ label, cents }) => paper.amountLine(`${label}:`, cents)),
    clearance ? paper.totalLine('Cheque status:', clearance.toUpperCase()) : '',
    receivedCents === null ? '' : paper.amountLine('Amount Received:', receivedCents),
    changeCents > 0 ? bold(paper.amountLine('Change:', changeCents)) : '',
    formatAccountNoteLines(paper, transaction),
    transaction.payment_reference ? paper.totalLine('Reference:', transaction.payment_reference) : '',
    paper.totalLine('Status:', transaction.status.toUpperCase()),
  ].join('');
}

/**
 * Split before it reaches the paper, which would turn a line break inside a text into a blank.
 */
export const formatThanks = ({ paper, options }: Slip, thanks: string): string =>
  paper.lines(...(options.customFooter || thanks).split('\n'));

/**
 * The three commands come from the caller as a set, so that the text and the QR code follow the
 * same printer profile.
 */
export function formatEvatSection(
  { paper, evat }: Slip,
  commands: { center: string; left: string; qrCode(payload: string): string } = FIXED_COMMANDS,
): string {
  const lines = formatEvatPlainText(evat).split('\n').filter(Boolean);
  if (lines.length === 0) return '';
  // The facts are counted off from the end: with 7 lines of plain text and 4 block lines, the last
  // 3 are facts and the first 4 are headings. This needs the plain text to close with these same
  // lines, none of them blank, as blank ones were dropped above.
  const facts = evat.blockLines.slice(1);
  const headings = lines.slice(0, lines.length - facts.length);
  // Left to itself, the printer would break a value anywhere and centre the rest of it.
  const fitted = (line: string) => {
    const [label, value] = splitEvatLine(line);
    // The value moves to a line of its own with two blanks before it. Should it still be too wide,
    // the paper's wrapping keeps that indent on the lines that follow.
    return line.length > paper.width ? [label, `  ${value}`] : [line];
  };
  // Headings are centred and facts stand left. The closing command after the QR code puts the
  // printer back to the left, as it is when there is no code.
  return [
    paper.lineEnd + commands.center + paper.lines(...headings),
    commands.left + paper.lines(...facts.flatMap(fitted)),
    evat.qrPayload ? commands.center + commands.qrCode(evat.qrPayload) + paper.lineEnd + commands.left : '',
  ].join('');
}
