/*
 * Holds the shape of a counter ticket, small pure readings of it, and the samples that the
 * prototype starts from. Stage and money are separate fields: the stage is read through
 * `parseStage`, while `moneyStatus` decides whether the ticket is settled and what is due. The
 * counter rules build on these readings, so a change here also changes which steps they offer.
 */
import { parseStage } from '@/lib/orders/fulfillment-stages';

// The counter's sample tickets live in memory: nothing here reaches a sale.

export const TENDER_LABELS = { cash: 'Cash', momo: 'Mobile money', card: 'Card', account: 'On account' } as const;
/**
 * Taken from the label keys, so adding a label also adds a tender.
 */
export type CounterTender = keyof typeof TENDER_LABELS;

const MONEY_LABELS = { unpaid: 'Unpaid', paid: 'Paid out', escrow: 'In escrow', refunded: 'Refunded' } as const;

interface CounterLine {
  id: string;
  name: string;
  qty: number;
  uom: string;
  unitPriceCents: number;
  short: boolean;
}

export interface CounterTicket {
  id: string;
  ref: string;
  customerName: string;
  channelLabel: string;
  totalCents: number;
  amountPaidCents: number;
  fulfillmentStatus: string;
  moneyStatus: keyof typeof MONEY_LABELS;
  payWhen: 'now' | 'later';
  handover: 'counter' | 'delivery';
  onHold: boolean;
  items: CounterLine[];
  shortNote: string | null;
  tenderMethod?: CounterTender;
  trail: { id: string; label: string; detail: string | null; at: string }[];
}

export const moneyStatusLabel = (status: CounterTicket['moneyStatus']): string => MONEY_LABELS[status];

/**
 * Money in escrow counts as settled, so packed sample 1042 goes straight to `send_out` without a
 * payment step.
 */
export const isSettled = ({ moneyStatus }: CounterTicket): boolean =>
  moneyStatus === 'paid' || moneyStatus === 'escrow';

/**
 * Only an unpaid ticket owes anything: sample 1043 has 12 × 700 = 8,400 cents due. The floor at
 * zero covers a paid amount above the total.
 */
export const amountDueCents = (ticket: CounterTicket): number =>
  ticket.moneyStatus === 'unpaid' ? Math.max(0, ticket.totalCents - ticket.amountPaidCents) : 0;

/**
 * Adds quantities, so three lines of 2, 1 and 6 count as 9. No lines give 0.
 */
export const ticketItemCount = ({ items }: CounterTicket): number => items.reduce((sum, { qty }) => sum + qty, 0);

export const isTicketClosed = (ticket: CounterTicket): boolean => parseStage(ticket.fulfillmentStatus) === 'delivered';

/**
 * Closed is tested before hold, so a delivered ticket that is still on hold ranks last.
 */
const rankOf = (ticket: CounterTicket) => (isTicketClosed(ticket) ? 3 : ticket.onHold ? 2 : 1);

/**
 * Copies first because `sort` reorders in place. Sorting is stable, so tickets of equal rank keep
 * their given order.
 */
export const sortForCounter = (tickets: readonly CounterTicket[]): CounterTicket[] =>
  [...tickets].sort((a, b) => rankOf(a) - rankOf(b));

/**
 * `rest` is spread last and overrides every default, including the placed stage and the counter
 * handover.
 */
function sample(
  number: number,
  customerName: string,
  lines: [string, number, string, number][],
  rest: Partial<CounterTicket> = {},
): CounterTicket {
  const id = `counter-${number}`;
  const items = lines.map(([name, qty, uom, unitPriceCents]) => ({
    id: `${id}-${name}`,
    name,
    qty,
    uom,
    unitPriceCents,
    short: false,
  }));
  const totalCents = items.reduce((sum, item) => sum + item.qty * item.unitPriceCents, 0);
  const ticket = {
    id,
    ref: `#${number}`,
    customerName,
    channelLabel: 'Walk-in',
    totalCents,
    items,
    shortNote: null,
    trail: [],
  };
  // Passing a `moneyStatus` in `rest` also sets the full total as paid: sample 1042 gets 4 × 1,800
  // = 7,200 cents. Without one, the ticket starts unpaid at 0.
  const money = { amountPaidCents: rest.moneyStatus ? totalCents : 0, moneyStatus: 'unpaid', payWhen: 'now' } as const;
  return { ...ticket, ...money, fulfillmentStatus: 'placed', handover: 'counter', onHold: false, ...rest };
}

// biome-ignore format: a table
export const SAMPLE_TICKETS = [
  sample(1041, 'Sample Kiosk', [['Rice 5 kg', 2, 'bag', 9500], ['Cooking oil 1 L', 1, 'bottle', 3800], ['Tomato paste', 6, 'tin', 650]]),
  sample(1042, 'Sample Canteen', [['Sugar 1 kg', 4, 'bag', 1800]], { channelLabel: 'Marketplace', fulfillmentStatus: 'packed', moneyStatus: 'escrow', handover: 'delivery' }),
  sample(1043, 'Sample Guest House', [['Bar soap', 12, 'bar', 700]], { channelLabel: 'Phone', fulfillmentStatus: 'shipped', payWhen: 'later', handover: 'delivery' }),
  sample(1044, 'Sample Salon', [['Washing powder', 1, 'box', 4200]], { onHold: true }),
  sample(1045, 'Sample Bakery', [['Flour 25 kg', 1, 'sack', 41_000]], { fulfillmentStatus: 'delivered', moneyStatus: 'paid' }),
];
