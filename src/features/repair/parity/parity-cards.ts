import { openPlace } from '@/components/place';
import { addCalendarDay, calendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange } from '@/lib/dates/date-range';
import { moneyWithSign } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { customRangeOf } from '@/lib/reports/date-range-id';
import {
  MISSING_ON_NEW,
  MISSING_ON_OLD,
  type SaleParityRow,
  type StockParityRow,
} from '@/lib/sync/drift/ledger-parity';

interface BookLine {
  label: string;
  value: string;
  status: string | null;
  marked: boolean;
}

export interface Book {
  missing: boolean;
  lines: BookLine[];
}

export interface ParityCard {
  key: string;
  title: string;
  subtitle: string | null;
  badges: { label: string; tone: 'warning' | 'danger' }[];
  oldBook: Book;
  newBook: Book;
}

export function rangeFor(rangeId: string, now = new Date()): { from: string; to: string } {
  const custom = customRangeOf(rangeId);
  if (custom) return { from: custom.start, to: custom.end };
  const today = now.toISOString().slice(0, 10);
  if (rangeId === '7d') return { from: addCalendarDay(today, -6), to: today };
  const { startDate, endDate } = createStoreDatePresetRange(rangeId, 'UTC', now);
  return { from: startDate ? calendarYmd(startDate) : '', to: endDate ? calendarYmd(endDate) : '' };
}

const LABELS = new Map([
  ['missing_side', 'Missing side'],
  ['total', 'Total'],
  ['payment', 'Payment status'],
  ['lifecycle', 'Order status'],
  ['payments', 'Payments'],
  ['escrow', 'Escrow'],
  ['stock', 'Stock'],
]);

const labelOf = (code: string) => LABELS.get(code) ?? code;
const money = (cents: unknown) =>
  typeof cents === 'number' ? moneyWithSign(editorCurrencySign(openPlace().currencyCode), cents / 100) : '—';
const quantity = (value: unknown) => (typeof value === 'number' ? String(value) : '—');

const line = (label: string, value: string, status: string | null | undefined, marked: boolean): BookLine => ({
  label,
  value,
  status: status ?? null,
  marked,
});

export function saleCard({ id, mismatches, details, old = {}, new: current = {} }: SaleParityRow): ParityCard {
  const differs = (...fields: string[]) => details.some(({ field }) => fields.includes(field));
  const totalOf = (book: string) => details.some((detail) => detail.field === 'total' && detail.book === book);
  const says = (text: string) => details.some(({ message }) => message === text);
  const { transaction, order, escrow: oldEscrow } = old;
  const { sale, items, payments, escrow } = current;
  return {
    key: `sale:${id}`,
    title: formatShortOrderReference(id),
    subtitle: null,
    badges: mismatches.map((code) => ({ label: labelOf(code), tone: code === 'missing_side' ? 'warning' : 'danger' })),
    oldBook: {
      missing: says(MISSING_ON_OLD),
      lines: [
        line(
          'Transaction',
          money(transaction?.total_cents),
          transaction?.payment_status,
          totalOf('transaction') || differs('payment'),
        ),
        line('Order', money(order?.total_cents), order?.status, totalOf('order') || differs('lifecycle')),
        line(
          'Escrow',
          money(oldEscrow?.gross_amount_cents),
          oldEscrow?.escrow_status,
          differs('escrow', 'escrow_gross'),
        ),
      ],
    },
    newBook: {
      missing: says(MISSING_ON_NEW),
      lines: [
        line('Sale', money(sale?.total_cents), sale?.buyer_payment_status, differs('total', 'payment')),
        line('Items', quantity(items?.count), sale?.lifecycle_status, differs('lifecycle')),
        line('Payments', money(payments?.amount_cents), payments && `${payments.count} rows`, differs('payments')),
        line(
          'Escrow',
          money(escrow?.gross_cents),
          escrow?.escrow_status,
          differs('escrow', 'escrow_gross', 'sale_escrow'),
        ),
      ],
    },
  };
}

export function stockCard({ product_id, name, sku, mismatches, details, ...books }: StockParityRow): ParityCard {
  const differs = mismatches.includes('stock');
  const isOff = differs || mismatches.includes('missing_side');
  const lacks = (side: string) => details.some(({ field }) => field === side);
  return {
    key: `stock:${product_id}`,
    title: name || 'Product',
    subtitle: sku,
    badges: mismatches.map((code) => ({ label: labelOf(code), tone: 'danger' })),
    oldBook: {
      missing: lacks('inventory'),
      lines: [
        line('Inventory quantity', quantity(books.old.inventory_quantity), null, isOff),
        line('Product stock', quantity(books.old.stock_quantity), null, differs),
      ],
    },
    newBook: {
      missing: lacks('floor_balance'),
      lines: [line('Floor balance', quantity(books.new.floor_balance_quantity), null, isOff)],
    },
  };
}
