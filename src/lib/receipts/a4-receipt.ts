/*
 * Builds the HTML of a sale's receipt for an A4 page, from the store's head down to the thanks.
 * buildSaleReceiptA4Html takes its wording and amounts from the describe helpers, shapes them with
 * small string builders and hands the result to a4PageHtml. The builders escape the texts they are
 * given, so a new value has to go through one of them or through escapeHtml before it enters the
 * template. Class names go in as they are and must stay fixed words.
 */
import { a4PageHtml, escapeHtml } from '@/lib/documents/report-page';
import { type EvatReceiptView, formatEvatPlainText } from '@/lib/fiscal/receipt-view';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { evatQrDataUrl } from '@/lib/printing/qr-image';
import type { ReceiptData, ReceiptLineItem } from './receipt-data';
import { describeReceiptLine, describeReceiptMoney, type ReceiptRow } from './receipt-rows';
import { pickReceiptPhone, RECEIPT_THANKS, receiptCustomerDisplayName } from './receipt-rules';
import { formatReceiptDateTime } from './receipt-time';

/**
 * STYLES reads this while the module loads, so it has to be declared first.
 */
const ACCENT = '#283593';

/**
 * Every selector starts with .receipt, which keeps these rules off whatever else is on the page.
 * The parties, summary and EVAT blocks avoid a page break inside them, while the items table may
 * run on to the next page.
 */
const STYLES = `
.receipt { color: #111827; font: 12px/1.45 Arial, Helvetica, sans-serif }
.receipt table td, .receipt tbody > tr:last-child > td { border: 0 }
.receipt .small { color: #64748b; font-size: 11px }
.receipt .caption { margin-bottom: 4px; color: ${ACCENT}; font-size: 10px; font-weight: 700; letter-spacing: 1px; text-transform: uppercase }
.receipt .head { display: flex; justify-content: space-between; gap: 24px; padding-bottom: 14px; border-bottom: 3px solid ${ACCENT} }
.receipt .store { margin-bottom: 4px; font-size: 22px; font-weight: 800; line-height: 1.2 }
.receipt .document { flex: none; text-align: right }
.receipt .title { color: ${ACCENT}; font-size: 26px; font-weight: 800; letter-spacing: 2px; line-height: 1.1; text-transform: uppercase }
.receipt .document table { width: auto; margin: 6px 0 0 auto }
.receipt .document td { padding: 1px 0 1px 16px }
.receipt .document td:first-child, .receipt .payment td:first-child { color: #64748b }
.receipt .document .num { font-weight: 700 }
.receipt .parties, .receipt .summary, .receipt .evat { display: flex; gap: 16px; margin-top: 18px; break-inside: avoid }
.receipt .box { padding: 10px 12px; border: 1px solid #d5d9e4; border-radius: 4px }
.receipt .parties .box, .receipt .payment { flex: 1 1 0; min-width: 0 }
.receipt .items { margin-top: 18px }
.receipt .items th { padding: 7px 8px; border: 0; background: ${ACCENT}; color: #fff; font-size: 10px; letter-spacing: 0.6px; text-transform: uppercase }
.receipt .items tbody > tr > td { padding: 7px 8px; border-bottom: 1px solid #e2e5ee }
.receipt .items tbody tr:nth-child(even) { background: #f5f6fb }
.receipt .items .name { font-weight: 600 }
.receipt .items .num { white-space: nowrap }
.receipt .summary { align-items: flex-start }
.receipt .payment td { padding: 4px 0 }
.receipt .payment tr + tr { border-top: 1px dashed #d5d9e4 }
.receipt .sums { width: 44% }
.receipt .sums td { padding: 4px 8px }
.receipt .grand td { padding: 8px; background: ${ACCENT}; color: #fff; font-size: 15px; font-weight: 800 }
.receipt .evat { align-items: center; justify-content: space-between }
.receipt .evat pre { margin: 0; font: 10px/1.5 "Courier New", monospace; white-space: pre-wrap }
.receipt .evat img { flex: none; width: 34mm; height: 34mm; margin: 2mm }
.receipt .thanks { margin-top: 22px; color: #475569; text-align: center }
.receipt .stamp { float: none; display: inline-block; margin: 10px 0 0; border-width: 2px; font-size: 16px; font-weight: 800; letter-spacing: 3px }`;

type MaybeText = string | null | undefined;

/**
 * Serves as both the document's title and its footer label, so the order reference shows in both
 * places.
 */
export const saleReceiptA4Title = (sale: { id: string }): string => `Receipt ${formatShortOrderReference(sale.id)}`;

/**
 * Each text gets its own div, and an empty or missing one gets none. Callers can therefore pass
 * optional values without checking them.
 */
const blocks = (className: string, ...texts: MaybeText[]) =>
  texts.map((text) => (text ? `<div class="${className}">${escapeHtml(text)}</div>` : '')).join('');

const row = ([label, value]: ReceiptRow, className = '') =>
  `<tr class="${className}"><td>${escapeHtml(label)}</td><td class="num">${escapeHtml(value)}</td></tr>`;

/**
 * The arrow matters: given straight to map, row would receive the index as its className.
 */
const rows = (all: readonly ReceiptRow[]) => all.map((each) => row(each)).join('');

/**
 * The name decides whether there is a box at all. Without one the other lines are dropped too, so
 * a sale without a cashier's name has no "Served by".
 */
const party = (caption: string, name: MaybeText, ...lines: MaybeText[]) =>
  name
    ? `<div class="box">${blocks('caption', caption)}<b>${escapeHtml(name)}</b>${blocks('small', ...lines)}</div>`
    : '';

function itemRow(item: ReceiptLineItem, currencyCode: MaybeText): string {
  const line = describeReceiptLine(item, currencyCode);
  // The price book and the remarks share one small line. When there are none this is an empty
  // string, and blocks then writes nothing.
  const notes = [line.priceBookLabel, ...line.remarks].filter(Boolean).join(' · ');
  // The order must match the Qty, Unit price and Amount headings of the table. A line without a
  // unit ends in a space, which HTML doesn't show.
  const figures = [`${line.quantity} ${line.unit ?? ''}`, line.unitPrice, line.amount];
  const cells = figures.map((text) => `<td class="num">${escapeHtml(text)}</td>`).join('');
  return `<tr><td>${blocks('name', line.name)}${blocks('small', notes)}</td>${cells}</tr>`;
}

function evatBox(evat: EvatReceiptView | undefined): string {
  const text = evat && formatEvatPlainText(evat);
  // No EVAT view, or one without text, leaves out the whole box, the QR code included.
  if (!text) return '';
  // The code is optional: without a payload the text stands alone in the box.
  const code = evat.qrPayload ? `<img alt="EVAT QR" src="${escapeHtml(evatQrDataUrl(evat.qrPayload))}">` : '';
  return `<div class="evat box"><pre>${escapeHtml(text)}</pre>${code}</div>`;
}

/**
 * The options can be left out altogether. The receipt then has no EVAT box, and the date is
 * formatted without a given timezone.
 */
export function buildSaleReceiptA4Html(
  { store, customer, transaction, items, receiptType }: ReceiptData,
  { timezone, evat }: { timezone?: MaybeText; evat?: EvatReceiptView } = {},
): string {
  // The totals and the item rows both take the store's currency, so the two can't differ on one
  // receipt.
  const money = describeReceiptMoney(transaction, store.currency_code);
  const phone = pickReceiptPhone(store.phone);
  const facts = rows([
    ['Number', formatShortOrderReference(transaction.id)],
    ['Date', formatReceiptDateTime(transaction.transaction_date, timezone)],
  ]);
  // The styles travel inside the content, ahead of the markup that needs them. A status other than
  // completed is printed as a stamp under the store's details; for a completed sale null is
  // passed, which blocks skips. The grand total is a row of its own, after the other totals,
  // because it alone has the grand class.
  const content = `<style>${STYLES}</style><div class="receipt">
<div class="head">
  <div>${blocks('store', store.name)}${blocks('small', store.location, phone && `Tel: ${phone}`, store.email)}
    ${blocks('stamp', transaction.status === 'completed' ? null : transaction.status)}</div>
  <div class="document">${blocks('title', receiptType || 'Receipt')}<table>${facts}</table></div>
</div>
<div class="parties">
  ${party('Customer', receiptCustomerDisplayName(customer), customer?.departmentName, customer?.phone, customer?.email)}
  ${party('Served by', transaction.cashier_name)}
</div>
<table class="items">
  <thead><tr><th>Item</th><th class="num">Qty</th><th class="num">Unit price</th><th class="num">Amount</th></tr></thead>
  <tbody>${items.map((item) => itemRow(item, store.currency_code)).join('')}</tbody>
</table>
<div class="summary">
  <div class="payment box">${blocks('caption', 'Payment')}<table>${rows(money.payment)}</table>${blocks('small', ...money.notes)}</div>
  <table class="sums">${rows(money.totals)}${row(['Total', money.total], 'grand')}</table>
</div>
${evatBox(evat)}${blocks('thanks', RECEIPT_THANKS)}</div>`;
  const title = saleReceiptA4Title(transaction);
  return a4PageHtml({ title, orientation: 'portrait', footerLabel: title, content });
}
