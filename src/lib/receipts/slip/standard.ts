/*
 * Lays out the standard customer receipt from top to bottom: shop, buyer, goods, totals, payment,
 * thanks and the EVAT section. Figures are worked out first and then joined with the shared
 * blocks. The printer's profile supplies the commands, which are also handed to the blocks that
 * centre text or print a QR code. Alignment, size and bold stay on until the next command changes
 * them, so each switch has to keep its place in the list.
 */
import { ESCPOS } from '@/constants/printing';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { getProfileById } from '@/lib/printing/profiles';
import { receiptDiscountCents, receiptGrandTotal, subtotalLabel } from '../figures';
import { pickReceiptPhone, RECEIPT_THANKS } from '../receipt-rules';
import { formatReceiptDate } from '../receipt-time';
import {
  applyScaling,
  formatAppInfoSection,
  formatCustomerSection,
  formatDiscountLine,
  formatEvatSection,
  formatPaymentInfo,
  formatReceiptTypeSection,
  formatTaxLines,
  formatThanks,
  labelled,
  type Slip,
  taxCentsOf,
} from './blocks';
import { formatItemsTable } from './items';

/** The receipt that a customer gets, in the commands of the printer's own profile. */
export function formatStandardReceipt(slip: Slip): string {
  const { data, paper, options } = slip;
  const { store, transaction } = data;
  const { commands } = getProfileById(options.profileId);
  // The total of the goods alone, tax included; delivery comes on top through receiptGrandTotal.
  const goods = transaction.total_amount_cents;
  const total = receiptGrandTotal(transaction);
  // Used for both the label and the amount of the subtotal, so the two agree. Goods of 11500 with
  // a tax of 1500 give 10000.
  const taxCents = taxCentsOf(data);
  // With delivery, the goods and its charge get lines of their own before the total.
  // `includesDelivery` then decides what the bold line says: what is due to the store, or the
  // total of the goods.
  return [
    commands.init + applyScaling(options.scaleFactor),
    formatAppInfoSection(slip, commands.center),
    // The size first: its command also switches bold off.
    commands.center + commands.doubleHeight + commands.boldOn,
    paper.lines(store.name),
    commands.normalSize + commands.boldOff,
    paper.lines(store.location, labelled('Tel:', pickReceiptPhone(store.phone)), store.email),
    commands.left + paper.doubleRule,
    formatCustomerSection(slip),
    formatReceiptTypeSection(slip),
    paper.lines(
      `Date: ${formatReceiptDate(transaction.transaction_date, options.timezone)}`,
      `TXN#: ${formatShortOrderReference(transaction.id)}`,
      labelled('CASHIER', transaction.cashier_name),
    ),
    paper.rule + formatItemsTable(paper, data.items) + paper.rule,
    formatDiscountLine(slip),
    paper.amountLine(`${subtotalLabel(receiptDiscountCents(transaction), taxCents)}:`, goods - taxCents),
    formatTaxLines(slip),
    total.delivery ? paper.amountLine('Goods:', goods) : '',
    total.delivery ? paper.amountLine(`${total.delivery.label}:`, total.delivery.cents) : '',
    paper.doubleRule + commands.boldOn,
    total.includesDelivery
      ? paper.amountLine('PAY STORE:', total.dueCents)
      : paper.amountLine('GOODS TOTAL:', total.cents),
    commands.boldOff + paper.doubleRule,
    formatPaymentInfo(paper, transaction),
    paper.rule + commands.center,
    formatThanks(slip, RECEIPT_THANKS) + paper.lines('Please visit us again'),
    formatEvatSection(slip, commands),
    commands.left + ESCPOS.FEED_LINES(6) + commands.cut,
  ].join('');
}
