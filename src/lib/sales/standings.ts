/**
 * How a sale stands: the first in the till's record (`transactions`), the others in the commerce record (`sales`). What a
 * standing doesn't name stays as it is.
 */
export interface Standing {
  payment_status: string | null;
  lifecycle_status?: string | null;
  buyer_payment_status?: string | null;
}

const inAll = (state: string) => ({ payment_status: state, lifecycle_status: state, buyer_payment_status: state });

export const STANDINGS = {
  voided: inAll('voided'),
  cancelled: inAll('cancelled'),
  paid: { payment_status: 'completed', buyer_payment_status: 'paid' },
  /** Until its account says more. */
  owed: { payment_status: 'completed', buyer_payment_status: 'unpaid' },
  returned: { payment_status: 'refunded', lifecycle_status: 'returned', buyer_payment_status: 'refunded' },
  partlyReturned: { payment_status: 'partially_refunded', buyer_payment_status: 'partially_refunded' },
  /** Of a return itself. What it paid out stays paid, also where it holds no more. */
  returnHolds: { payment_status: 'completed', lifecycle_status: 'completed' },
  returnClosed: { payment_status: 'cancelled', lifecycle_status: 'cancelled' },
} satisfies Record<string, Standing>;

/** Null while nothing of the sale has come back. */
export function standingByReturns(totalCents: number, returnedCents: number): Standing | null {
  if (returnedCents === 0) return null;
  return returnedCents >= totalCents ? STANDINGS.returned : STANDINGS.partlyReturned;
}
