/*
 * Spreads each customer's due over that customer's sales. The sales take from it in the order the
 * tickets come in, each at most what is left, and the rest is reported per customer. What a sale
 * asks for depends on whether the due came from the account or from a period's sales.
 */
import { type SalesCoverTicket, type SalesTicketCover, salesTicketStillDueCents } from '@/lib/sales/cover';
import { paymentFollowUpDueCents, type SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { groupBy } from '@/lib/values/group-by';
import { isDebitRow, isOnAccountMethod } from '../sale-debt';
import type { CustomerOutstandingRow } from './outstanding';

interface Accounts {
  ledgers: ReadonlyMap<string, SaleLedgerSnapshot>;
  covers: ReadonlyMap<string, SalesTicketCover>;
}

export interface DueBySale {
  /** Without a sale that the customers' dues don't hold. */
  centsOfSale: ReadonlyMap<string, number>;
  beside: { name: string; cents: number }[];
}

/** Parts what the customers are listed with among their sales, the newest first. Some of it may stand on none of these. */
export function paymentFollowUpDueBySale(
  customers: readonly CustomerOutstandingRow[],
  tickets: readonly SalesCoverTicket[],
  { ledgers, covers }: Accounts,
  allTime: boolean,
): DueBySale {
  const openCents = (ticket: SalesCoverTicket) => {
    if (!allTime) return paymentFollowUpDueCents(ticket, ledgers);
    // An unbooked sale asks nothing over all time: the account's due doesn't contain it yet, so it
    // must not take cents from one that is booked.
    const isOnAccount = isOnAccountMethod(ticket.paymentMethod) || ledgers.get(ticket.id)?.rows.some(isDebitRow);
    return isOnAccount ? salesTicketStillDueCents(ticket, ledgers, covers) : 0;
  };
  const ticketsOf = groupBy(tickets, ({ customerId }) => customerId?.trim());
  const centsOfSale = new Map<string, number>();
  const beside = customers.map(({ customerId, name, dueCents }) => {
    let cents = dueCents;
    for (const ticket of ticketsOf.get(customerId) ?? []) {
      // A due of 5000 with one open sale of 2000 gives that sale 2000 and leaves 3000 beside.
      const ofSale = Math.min(cents, openCents(ticket));
      if (ofSale > 0) centsOfSale.set(ticket.id, ofSale);
      cents -= ofSale;
    }
    return { name, cents };
  });
  return { centsOfSale, beside: beside.filter(({ cents }) => cents > 0) };
}
