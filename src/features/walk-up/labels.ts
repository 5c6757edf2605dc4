/*
 * Turns the codes held in a ticket into the words shown for them; the Record types make the
 * compiler demand a word for each new phase, status or tender.
 */
import type { CounterPhase, CounterStatus, CounterTender, WalkUpLine, WalkUpTicket } from './ticket';

export const COUNTER_TITLE = 'walk-up sale';

export const PHASE_WORDS: Record<CounterPhase, string> = {
  waiting: 'Waiting',
  serving: 'Serving',
  ready: 'Ready',
  closed: 'Closed',
};

const STATUS_WORDS: Record<CounterStatus, string> = {
  placed: 'New',
  processing: 'Processing',
  packing: 'Packing',
  packed: 'Packed',
  shipped: 'Out for delivery',
  delivered: 'Delivered',
};

const PAID_BY: Record<CounterTender, string> = { marketplace: 'Paid online', momo: 'Paid · MoMo', cash: 'Paid · cash' };

export const fulfillmentLabel = (status: CounterStatus): string => STATUS_WORDS[status];

/**
 * An unpaid ticket ignores its method; a paid one without a method reads just "Paid".
 */
export function paymentLabel({ paymentStatus, paymentMethod }: WalkUpTicket): string {
  if (paymentStatus === 'unpaid') return 'Collect at counter';
  return paymentMethod ? PAID_BY[paymentMethod] : 'Paid';
}

export const channelLabel = (channel: WalkUpTicket['channel']): string =>
  channel === 'marketplace_pickup' ? 'Marketplace pickup' : 'Walk-in';

/**
 * Whole quantities print without decimals and others with one, rounded: 6 gives "6 bottle", 2.96
 * gives "3.0 kg".
 */
export const lineQuantityLabel = ({ qty, uom }: WalkUpLine): string =>
  `${Number.isInteger(qty) ? qty : qty.toFixed(1)} ${uom}`;
