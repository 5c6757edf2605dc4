/*
 * Builds the list of customers who owe money, with search, totals, cheque groups and the texts
 * beside them. Listed customers and the tickets are first joined by customer id, each customer's
 * due is taken from the account or from the tickets, and rows that owe nothing are dropped. The
 * resulting rows can then be split by pending cheques and flattened into headers and customers for
 * one scrolling list.
 */
import { phoneSearch } from '@/lib/customers/phone';
import { formatCurrency } from '@/lib/money';
import { sumCents } from '@/lib/sales/cents';
import { type FollowUpSale, paymentFollowUpDueCents, type SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { rowSearch } from '@/lib/values/fold';
import { trimmedText } from '@/lib/values/words';
import type { PendingChequeItem } from '../cheque-list';

// Who owes the outlet money, one line a customer.

export interface CustomerOutstandingRow {
  customerId: string;
  name: string;
  phone: string | null;
  dueCents: number;
  isActive: boolean;
  /** Newest first. */
  pendingCheques?: readonly PendingChequeItem[];
}

interface SearchedRow {
  customerId: string | null;
  name: string;
  phone?: string | null;
}

const searchRows = rowSearch(({ name, phone, customerId }: SearchedRow) => [name, phone, customerId].join('\n'));

export function filterCustomerOutstandingRows<Row extends SearchedRow>(rows: readonly Row[], search: string): Row[] {
  // Both searches are prepared once, then run on each row. A row stays when either its text or its
  // phone number matches.
  const [hasText, hasNumber] = [searchRows(search), phoneSearch(search)];
  return rows.filter((row) => hasText(row) || hasNumber(row.phone));
}

export const summarizeCustomerOutstandingRows = (rows: readonly { dueCents: number }[]) => ({
  count: rows.length,
  dueCents: sumCents(rows, (row) => row.dueCents),
});

export const paymentFollowUpHeaderSummary = summarizeCustomerOutstandingRows;

export type PaymentFollowUpCustomer = Omit<CustomerOutstandingRow, 'dueCents'> & { customerDueCents: number };

interface CustomerTicket extends FollowUpSale {
  customerId?: string | null;
  customerName?: string | null;
  customerPhone?: string | null;
}

interface FollowUp {
  tickets: readonly CustomerTicket[];
  ledgerBySale?: ReadonlyMap<string, SaleLedgerSnapshot> | null;
  allTime: boolean;
}

/** Over all time the account says what is owed; for a period, that period's sales do. */
export const paymentFollowUpCustomerDueCents = (customer: FollowUp & { customerDueCents: number }): number =>
  customer.allTime
    ? customer.customerDueCents
    : Math.max(
        0,
        sumCents(customer.tickets, (ticket) => paymentFollowUpDueCents(ticket, customer.ledgerBySale)),
      );

export function buildPaymentFollowUpCustomerRows(
  followUp: FollowUp & { customers: readonly PaymentFollowUpCustomer[]; search?: string },
): CustomerOutstandingRow[] {
  const listed = new Map(followUp.customers.map((customer) => [customer.customerId, customer]));
  // Listed customers start with an empty list, so one without any ticket still gets a row and can
  // show an account due.
  const ticketsOf = new Map<string, CustomerTicket[]>([...listed.keys()].map((id) => [id, []]));
  for (const ticket of followUp.tickets) {
    const id = trimmedText(ticket.customerId);
    // A sale without a customer has nobody to ask, so it adds to no row.
    if (!id) continue;
    if (!ticketsOf.has(id)) ticketsOf.set(id, []);
    ticketsOf.get(id)?.push(ticket);
  }
  const rows = [...ticketsOf].map(([customerId, tickets]): CustomerOutstandingRow => {
    const customer = listed.get(customerId);
    // Somebody known only from tickets has no account balance here. Over all time that makes the
    // due 0 and the row is filtered out below; for a period the tickets still give a due.
    const customerDueCents = customer?.customerDueCents ?? 0;
    return {
      customerId,
      name: trimmedText(customer?.name) ?? trimmedText(tickets[0]?.customerName) ?? 'Customer',
      phone: customer?.phone ?? tickets[0]?.customerPhone ?? null,
      dueCents: paymentFollowUpCustomerDueCents({ ...followUp, tickets, customerDueCents }),
      isActive: customer?.isActive ?? true,
      pendingCheques: customer?.pendingCheques,
    };
  });
  // Sorted by the largest due, then by name. The filters have already made a new array, so sorting
  // in place leaves the caller's data alone.
  return filterCustomerOutstandingRows(rows, followUp.search ?? '')
    .filter((row) => row.dueCents > 0)
    .sort((a, b) => b.dueCents - a.dueCents || a.name.localeCompare(b.name));
}

export interface OutstandingGroup {
  id: 'with_cheques' | 'without_cheques';
  title: string;
  customers: CustomerOutstandingRow[];
  dueCents: number;
  /**
   * Kept apart from the group's due and not subtracted from it.
   */
  unclearedCents: number;
  unclearedChequeCount: number;
}

export type OutstandingQueueItem =
  | { type: 'header'; key: string; group: OutstandingGroup }
  | { type: 'customer'; key: string; customer: CustomerOutstandingRow };

function groupOf(id: OutstandingGroup['id'], title: string, customers: CustomerOutstandingRow[]): OutstandingGroup {
  const cheques = customers.flatMap((row) => row.pendingCheques ?? []);
  return {
    id,
    title,
    customers,
    dueCents: sumCents(customers, (row) => row.dueCents),
    unclearedCents: sumCents(cheques, (cheque) => cheque.amountCents),
    unclearedChequeCount: cheques.length,
  };
}

export function groupCustomerOutstandingRows(rows: readonly CustomerOutstandingRow[]): OutstandingGroup[] {
  // An empty cheque list counts as none, so each customer lands in exactly one of the two groups.
  const withCheques = rows.filter((row) => row.pendingCheques?.length);
  const others = rows.filter((row) => !row.pendingCheques?.length);
  // A group without customers is left out, so the list shows no header with nothing under it.
  return [
    groupOf('with_cheques', 'Uncleared Cheques', withCheques),
    groupOf('without_cheques', 'Other outstanding', others),
  ].filter((group) => group.customers.length > 0);
}

export const outstandingCustomerQueueItems = (rows: readonly CustomerOutstandingRow[]): OutstandingQueueItem[] =>
  groupCustomerOutstandingRows(rows).flatMap((group): OutstandingQueueItem[] => [
    { type: 'header', key: group.id, group },
    ...group.customers.map((customer) => ({ type: 'customer' as const, key: customer.customerId, customer })),
  ]);

/**
 * The count appears only above one: two cheques read "Uncleared (2)" and then the amount, with the
 * mark right after the bracket, while a single cheque shows just the amount.
 */
const unclearedText = (mark: string) => (count: number, cents: number, currencyCode?: string | null) =>
  `Uncleared ${count > 1 ? `(${count})${mark} ` : ''}${formatCurrency(cents, currencyCode)}`;

/** Under a customer's due. */
export const unclearedChequesTrailingMeta = unclearedText('');
/** In a group's header. */
export const unclearedChequesDisplayLine = unclearedText(':');

export const customerCountText = (count: number): string => `${count} ${count === 1 ? 'customer' : 'customers'}`;
