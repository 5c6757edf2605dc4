/*
 * Turns customer balances into lines of what is owed, with a count and a total, and searches those
 * lines. The totals are summed from the lines that were kept, so they agree with the list. Rows
 * without a customer id or with nothing due give no line.
 */
import type { CollectionDue } from '@/lib/receivables/follow-up/collections-due';
import { formatPaymentFollowUpMethodLabel } from '@/lib/receivables/follow-up/tickets';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { textSearch } from '@/lib/values/fold';
import { trimmedText } from '@/lib/values/words';

// What the customers of a sales rep owe, a line each.

export interface FieldRepOutstandingTicket {
  /** The line's key: the customer's id for a balance. */
  saleId: string;
  customerId: string;
  customerName: string;
  paymentMethod: string | null;
  orderDate: string;
  dueCents: number;
  statusLabel: string;
  statusTone: 'warning';
}

export interface FieldRepOutstanding {
  orderCount: number;
  outstandingCents: number;
  tickets: FieldRepOutstandingTicket[];
}

/**
 * One shared object, so callers must not push into its tickets.
 */
export const EMPTY_FIELD_REP_OUTSTANDING: FieldRepOutstanding = { orderCount: 0, outstandingCents: 0, tickets: [] };

export function summarizeFieldRepOutstandingTickets(tickets: readonly FieldRepOutstandingTicket[]) {
  return { count: tickets.length, dueCents: sumCents(tickets, ({ dueCents }) => wholeCents(dueCents)) };
}

export function fieldRepOutstandingFromCustomerBalances(
  rows: readonly Pick<CollectionDue, 'customerId' | 'name' | 'dueCents' | 'openSince'>[],
): FieldRepOutstanding {
  // flatMap lets a row drop out by returning an empty array, so skipped rows count neither in
  // orderCount nor in the sum.
  const tickets = rows.flatMap((row): FieldRepOutstandingTicket[] => {
    const [customerId, dueCents] = [trimmedText(row.customerId), wholeCents(row.dueCents)];
    if (!customerId || dueCents === 0) return [];
    const customerName = trimmedText(row.name) ?? 'Customer';
    const state = { statusLabel: 'Due', statusTone: 'warning' } as const;
    // An empty string stands for an unknown opening date, as the field can't be null.
    const orderDate = row.openSince ?? '';
    // A balance covers no single sale, so the customer's id serves as the key and there is no
    // payment method.
    return [{ saleId: customerId, customerId, customerName, paymentMethod: null, orderDate, dueCents, ...state }];
  });
  const { count, dueCents } = summarizeFieldRepOutstandingTickets(tickets);
  return { orderCount: count, outstandingCents: dueCents, tickets };
}

export function filterFieldRepOutstandingTickets(
  tickets: readonly FieldRepOutstandingTicket[],
  search: string,
): FieldRepOutstandingTicket[] {
  const isFound = textSearch(search);
  // Each text is tested by itself, and one match is enough to keep the line.
  return tickets.filter(({ customerName, paymentMethod, statusLabel }) =>
    [customerName, formatPaymentFollowUpMethodLabel(paymentMethod), statusLabel].some(isFound),
  );
}
