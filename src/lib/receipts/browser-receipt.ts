/*
 * Builds a simple receipt as one string of HTML, and the sample content for a test print.
 * generateReceiptHTML lists the parts in print order, and small builders leave out the optional
 * ones that are empty. The amounts are printed as given: nothing here adds them up or checks them
 * against each other.
 */
import { escapeHtml } from '@/lib/documents/report-page';
import { RECEIPT_APP_NAME, RECEIPT_THANKS, WALK_IN_RECEIPT_NAME } from './receipt-rules';

/** The simple receipt of a browser's test print. Its amounts are cedis, not pesewas. */
export interface BrowserReceiptContent {
  appName?: string;
  appPlatform?: string;
  receiptType?: string;
  storeName: string;
  storeAddress?: string;
  storePhone?: string;
  customerName?: string;
  customerPhone?: string;
  customerEmail?: string;
  customerInstitution?: string;
  customerDepartment?: string;
  date: string;
  receiptNumber: string;
  items: readonly { name: string; quantity: number; price: number; total: number }[];
  subtotal: number;
  tax?: number;
  discount?: number;
  total: number;
  paymentMethod?: string;
  footer?: string;
}

const DIVIDER = '<div class="divider"></div>';

/**
 * The amount is already in cedis: 15.5 prints as GHS 15.50, while 1550 pesewas would print as GHS
 * 1550.00.
 */
const money = (amount: number) => `GHS ${amount.toFixed(2)}`;
/**
 * The text is escaped but the attributes are not, so these must be fixed strings.
 */
const block = (text: string | undefined, attributes = '') =>
  text ? `<div ${attributes}>${escapeHtml(text)}</div>` : '';
/**
 * An empty value takes its label with it, so no bare "Tel: " is left.
 */
const fact = (label: string, value: string | undefined) => block(value && label + value);
/**
 * Both sides go in as markup, unescaped. Text from outside has to be escaped by the caller.
 */
const row = (left: string, right: string) =>
  `<div class="receipt-item"><span>${left}</span><span>${right}</span></div>`;

export function generateReceiptHTML(content: BrowserReceiptContent): string {
  const { appName, appPlatform, receiptType, tax, discount } = content;
  // A platform without a name gets the default app name before it. With neither, the line and its
  // divider are left out.
  const app = (appName || appPlatform) && [appName || RECEIPT_APP_NAME, appPlatform].filter(Boolean).join(' · ');
  // Joined into one string so that a customer without any details can be seen as empty and shown
  // under the walk-in name.
  const customer = [
    block(content.customerName),
    fact('Org: ', content.customerInstitution),
    fact('Dept: ', content.customerDepartment),
    fact('Tel: ', content.customerPhone),
    block(content.customerEmail),
  ].join('');
  // The name is escaped here because row doesn't do it.
  const items = content.items.map(({ name, quantity, price, total }) =>
    row(`${escapeHtml(name)}<br><small>${quantity} × ${money(price)}</small>`, `<b>${money(total)}</b>`),
  );
  // The header's div opens in the first entry and closes in the third, so these must stay
  // together. A tax or discount of 0 gets no row, and a discount is given as a positive number
  // because the minus is added here.
  return [
    `<div class="receipt-header">${app ? block(app) + DIVIDER : ''}`,
    block(content.storeName, 'class="text-bold" style="font-size: 16px"'),
    `${block(content.storeAddress)}${block(content.storePhone)}</div>`,
    receiptType ? block(receiptType.toUpperCase(), 'class="text-center text-bold"') + DIVIDER : '',
    block('CUSTOMER', 'class="text-bold"') + (customer || block(WALK_IN_RECEIPT_NAME)) + DIVIDER,
    fact('Date: ', content.date) + fact('Receipt #: ', content.receiptNumber) + DIVIDER,
    items.join('') + DIVIDER,
    row('Subtotal:', money(content.subtotal)),
    tax ? row('Tax:', money(tax)) : '',
    discount ? row('Discount:', `-${money(discount)}`) : '',
    `<div class="receipt-total" style="font-size: 14px">${row('TOTAL:', money(content.total))}</div>`,
    fact('Payment Method: ', content.paymentMethod),
    block(content.footer, 'class="receipt-footer"'),
  ].join('');
}

/**
 * The figures agree with each other: 20 + 15.5 is 35.5, and 3.55 of tax makes 39.05. The date is
 * taken anew at each call.
 */
export const testReceiptContent = (storeName?: string | null): BrowserReceiptContent => ({
  appName: RECEIPT_APP_NAME,
  appPlatform: 'Web',
  receiptType: 'Sales Receipt',
  storeName: storeName?.trim() || 'Test Store',
  customerName: 'Walk-in Test',
  date: new Date().toLocaleString(),
  receiptNumber: 'TEST-001',
  items: [
    { name: 'Test Item 1', quantity: 2, price: 10, total: 20 },
    { name: 'Test Item 2', quantity: 1, price: 15.5, total: 15.5 },
  ],
  subtotal: 35.5,
  tax: 3.55,
  total: 39.05,
  paymentMethod: 'Cash',
  footer: `${RECEIPT_THANKS}\nTest print successful`,
});
