/*
 * Lays out the compact, detailed, kitchen and merchant slips from the shared blocks. Each
 * formatter lists its parts in print order and hands them to wholeSlip, which adds the start, the
 * line spacing, the feed and the cut. Alignment commands stand between the parts and hold until
 * the next one, so moving a part can change how its neighbours are aligned. Sizes and bold, by
 * contrast, are wrapped around finished lines and switched off again at once.
 */
import { ESCPOS } from '@/constants/printing';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { wholeCents } from '@/lib/sales/cents';
import { wordOf } from '@/lib/values/words';
import { formatSalePaymentMethodLabel } from '../payment-labels';
import type { ReceiptLineItem } from '../receipt-data';
import { metadataOf, pickReceiptPhone, RECEIPT_APP_NAME } from '../receipt-rules';
import { formatReceiptDate, formatReceiptTime } from '../receipt-time';
import {
  applyScaling,
  bold,
  formatAccountNoteLines,
  formatAppInfoSection,
  formatCustomerSection,
  formatDiscountLine,
  formatEvatSection,
  formatPaymentInfo,
  formatReceiptTypeSection,
  formatTaxLines,
  formatThanks,
  getAppInfoLine,
  getCompactCustomerLine,
  labelled,
  type Slip,
  taxCentsOf,
} from './blocks';
import {
  baseQuantityNote,
  formatQuantityValue,
  getDisplayQuantity,
  getUnitDescriptor,
  indented,
  itemNotes,
  lineRemarks,
} from './items';
import { type Paper, truncate } from './paper';

// These send the fixed commands, whatever the printer's profile.

const { ALIGN_CENTER: CENTER, ALIGN_LEFT: LEFT } = ESCPOS;

/** The size comes first: its command also switches bold off. */
const sized = (size: string, text: string) => size + text + ESCPOS.NORMAL_SIZE;

/**
 * The spacing must follow INIT, which puts the printer back to its defaults and would undo it. The
 * slip ends on the left whatever the last part set, then feeds `feed` lines so that the text is
 * past the blade before the cut.
 */
const wholeSlip = ({ options }: Slip, feed: number, parts: string[]) =>
  ESCPOS.INIT +
  applyScaling(options.scaleFactor) +
  parts.join('') +
  LEFT +
  ESCPOS.FEED_LINES(feed) +
  ESCPOS.CUT_PARTIAL;

const dateOf = ({ data, options }: Slip) => formatReceiptDate(data.transaction.transaction_date, options.timezone);
const timeOf = ({ data, options }: Slip) => formatReceiptTime(data.transaction.transaction_date, options.timezone);

/**
 * The short slip for a customer: one line for the buyer, and payment, with any change, on a single
 * line under the total.
 */
export function formatCompactReceipt(slip: Slip): string {
  const { data, paper } = slip;
  const { transaction } = data;
  const app = getAppInfoLine(data.app);
  const method = transaction.payment_method;
  // Only `cod` is put into words through its label; other methods print as they are stored, in
  // capitals.
  const tender = wordOf(method) === 'cod' ? formatSalePaymentMethodLabel(method, transaction.metadata) : method;
  // Read straight from the metadata, not through receiptCash as formatPaymentInfo does.
  const change = wholeCents(metadataOf(transaction).change);
  // Kept in a variable because the blank line after the notes should appear only when there are
  // any.
  const notes = formatAccountNoteLines(paper, transaction);
  // Each item takes a line for its name and one for count and amount. On 32 columns the name is
  // held to 18: one of 25 characters keeps 16 and gets two dots.
  const itemOf = (item: ReceiptLineItem) =>
    paper.lines(truncate(item.product_name, paper.width - 14)) +
    paper.amountLine(`  ${getDisplayQuantity(item)}x${paper.money(item.unit_price_cents)}`, item.subtotal_cents) +
    paper.lines(...itemNotes(item));
  // An empty app line takes its rule with it, so the slip then starts with the store's name. The
  // thanks here are fixed: `customFooter` plays no part in this template.
  return wholeSlip(slip, 5, [
    CENTER + (app && paper.lines(app) + paper.rule),
    bold(paper.lines(data.store.name)) + paper.lines(dateOf(slip)),
    LEFT + paper.lines(getCompactCustomerLine(data.customer), data.receiptType?.toUpperCase()),
    paper.rule + data.items.map(itemOf).join('') + paper.rule,
    formatDiscountLine(slip) + formatTaxLines(slip),
    bold(paper.amountLine('TOTAL', transaction.total_amount_cents)),
    paper.lines(tender.toUpperCase() + (change > 0 ? ` | Change: ${paper.money(change)}` : '')),
    notes && notes + paper.lineEnd,
    paper.rule + CENTER + paper.lines('Thank you!'),
    formatEvatSection(slip),
  ]);
}

/**
 * The name isn't shortened here but wraps over as many lines as it needs. SKU, barcode and unit
 * are left out where the item has none, while quantity and price are always shown. A blank line
 * sets each item apart from the next.
 */
function detailedItem(paper: Paper, item: ReceiptLineItem): string {
  const facts = indented(
    labelled('SKU:', item.sku),
    labelled('Barcode:', item.barcode),
    `Qty: ${getDisplayQuantity(item)} @ ${paper.money(item.unit_price_cents)}`,
    labelled('Unit:', getUnitDescriptor(item)),
    baseQuantityNote(item),
    ...lineRemarks(item),
  );
  // The two blanks bring the label in line with the indented facts above it.
  const amount = paper.amountLine('  Subtotal:', item.subtotal_cents);
  return bold(paper.lines(item.product_name)) + paper.lines(...facts) + amount + paper.lineEnd;
}

/**
 * The fullest slip, with a heading and rule over each section. It gives the full transaction ID
 * where the kitchen slip has the short reference.
 */
export function formatDetailedReceipt(slip: Slip): string {
  const { data, paper } = slip;
  const { store, transaction } = data;
  const heading = (text: string) => paper.lines(text) + paper.rule;
  // The subtotal is the total less taxCentsOf, the same figure that formatTaxLines prints when
  // there is no breakdown, so the column adds up: 10000 and a tax of 1500 make 11500. The extra
  // line of appreciation follows the thanks even when `customFooter` replaces them.
  return wholeSlip(slip, 6, [
    formatAppInfoSection(slip),
    CENTER + sized(ESCPOS.DOUBLE_SIZE, bold(paper.lines(store.name))),
    paper.lines(store.location, labelled('Tel:', pickReceiptPhone(store.phone)), labelled('Email:', store.email)),
    LEFT + paper.doubleRule + formatCustomerSection(slip) + formatReceiptTypeSection(slip),
    heading('TRANSACTION DETAILS'),
    paper.lines(
      `Transaction ID: ${transaction.id.toUpperCase()}`,
      `Date: ${dateOf(slip)}`,
      `Time: ${timeOf(slip)}`,
      labelled('Cashier:', transaction.cashier_name),
      `Status: ${transaction.status.toUpperCase()}`,
    ),
    paper.doubleRule + heading('ITEMS PURCHASED'),
    ...data.items.map((item) => detailedItem(paper, item)),
    paper.rule + formatDiscountLine(slip),
    paper.amountLine('Items Subtotal:', transaction.total_amount_cents - taxCentsOf(data)),
    formatTaxLines(slip, 'Tax/VAT') + paper.doubleRule,
    sized(ESCPOS.DOUBLE_HEIGHT, bold(paper.amountLine('GRAND TOTAL:', transaction.total_amount_cents))),
    paper.doubleRule + heading('PAYMENT INFORMATION') + formatPaymentInfo(paper, transaction) + paper.doubleRule,
    CENTER + formatThanks(slip, 'Thank you for shopping with us!') + paper.lines('We appreciate your business.'),
    formatEvatSection(slip),
    paper.lineEnd + paper.lines(`Powered by ${RECEIPT_APP_NAME}`),
  ]);
}

/**
 * A slip for preparing the order: large quantities and names, the time without the date, and no
 * prices, payment or EVAT section.
 */
export function formatKitchenReceipt(slip: Slip): string {
  const { data, paper } = slip;
  // Bold sits inside the size because the size command would switch it off. The notes are picked
  // one by one and not taken from itemNotes, which would bring in the line remarks too.
  const itemOf = (item: ReceiptLineItem) =>
    sized(ESCPOS.DOUBLE_HEIGHT, bold(paper.lines(`${getDisplayQuantity(item)}x ${item.product_name}`))) +
    paper.lines(...indented(getUnitDescriptor(item), baseQuantityNote(item)));
  // Adding fractions can leave a tail, as 0.1 + 0.2 does; formatQuantityValue rounds it away when
  // the sum is printed.
  const count = data.items.reduce((sum, item) => sum + item.quantity, 0);
  return wholeSlip(slip, 5, [
    CENTER + sized(ESCPOS.DOUBLE_SIZE, bold(paper.lines('KITCHEN ORDER'))) + paper.doubleRule,
    paper.lines(getAppInfoLine(data.app), getCompactCustomerLine(data.customer), data.receiptType?.toUpperCase()),
    sized(ESCPOS.DOUBLE_SIZE, paper.lines(`#${formatShortOrderReference(data.transaction.id)}`)),
    paper.lines(timeOf(slip)),
    LEFT + paper.doubleRule + data.items.map(itemOf).join('') + paper.doubleRule,
    CENTER + paper.lines(`Total Items: ${formatQuantityValue(count)}`),
  ]);
}

/**
 * The copy that the customer signs and the shop keeps: it lists the goods without their prices,
 * then tax, total and payment.
 */
export function formatMerchantReceipt(slip: Slip): string {
  const { data, paper } = slip;
  const { transaction } = data;
  // The unit is indented twice, so it stands four blanks in, under an item that itself starts two
  // in. Taking 8 off the width leaves room for those two blanks, the "x", a blank and a quantity
  // of up to four characters, such as 2.25; with a longer one, a name of full length wraps.
  const itemOf = (item: ReceiptLineItem) =>
    paper.lines(
      `  ${getDisplayQuantity(item)}x ${truncate(item.product_name, paper.width - 8)}`,
      ...indented(...indented(getUnitDescriptor(item))),
    );
  // "Items" counts lines, not pieces: two lines of three pieces each give 2. The blank line and
  // the rule above "Customer Signature" make the space to sign in, and the EVAT section comes
  // after it.
  return wholeSlip(slip, 6, [
    formatAppInfoSection(slip),
    CENTER + bold(paper.lines('MERCHANT COPY')) + paper.lines(data.store.name),
    LEFT + paper.doubleRule + formatCustomerSection(slip) + formatReceiptTypeSection(slip),
    paper.lines(
      `TXN: ${transaction.id.toUpperCase()}`,
      `Date: ${dateOf(slip)}`,
      labelled('Cashier:', transaction.cashier_name),
    ),
    paper.rule + paper.lines(`Items: ${data.items.length}`) + data.items.map(itemOf).join('') + paper.rule,
    formatTaxLines(slip),
    bold(paper.amountLine('TOTAL:', transaction.total_amount_cents)),
    paper.lines(`Payment: ${transaction.payment_method.toUpperCase()}`),
    formatAccountNoteLines(paper, transaction),
    paper.lines(labelled('Ref:', transaction.payment_reference)),
    paper.doubleRule + paper.lineEnd + paper.rule + CENTER + paper.lines('Customer Signature'),
    formatEvatSection(slip),
  ]);
}
