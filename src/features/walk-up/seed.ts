/*
 * Holds the demo tickets and hands out copies of them. Taken in order, the five tickets derive as
 * waiting, waiting, serving, ready and closed, so each phase of the counter can be seen without a
 * live order.
 */
import type { WalkUpLine, WalkUpTicket } from './ticket';

/**
 * The name doubles as the line's id, and toggleLineReady finds lines by id, so two lines of one
 * ticket must not share a name. Prices are in cents, and a line starts out not in hand unless told
 * otherwise.
 */
const line = (name: string, qty: number, uom: string, unitCents: number, ready = false): WalkUpLine => ({
  id: name,
  name,
  qty,
  uom,
  unitCents,
  ready,
});

/**
 * Spread into the tickets below. `as const` keeps the literal types; as plain strings these values
 * would not fit the unions in WalkUpTicket.
 */
const PAID_ONLINE = { channel: 'marketplace_pickup', paymentStatus: 'paid', paymentMethod: 'marketplace' } as const;
const TO_PAY = { channel: 'walk_in', paymentStatus: 'unpaid', paymentMethod: null } as const;

/** Shown while the outlet has no open orders: a ticket in every phase. */
export const WALK_UP_SALE_SEED: readonly WalkUpTicket[] = [
  {
    ...PAID_ONLINE,
    id: 'demo-1',
    number: 'A-1042',
    customer: 'Ama Boateng',
    phone: '024 555 0142',
    placedAgo: '12 min ago',
    note: 'Collecting on her way home',
    fulfillmentStatus: 'placed',
    lines: [
      line('Jasmine rice 5 kg', 1, 'bag', 9500),
      line('Palm oil 1 L', 2, 'bottle', 3200),
      line('Tomato paste', 4, 'tin', 650),
    ],
  },
  {
    ...TO_PAY,
    id: 'demo-2',
    number: 'A-1043',
    customer: 'Kwesi Appiah',
    phone: '020 555 0187',
    placedAgo: '2 min ago',
    fulfillmentStatus: 'placed',
    lines: [line('Butter bread', 1, 'loaf', 1800), line('Evaporated milk', 3, 'tin', 900)],
  },
  {
    ...PAID_ONLINE,
    id: 'demo-3',
    number: 'A-1040',
    customer: 'Efua Sarpong',
    phone: '055 555 0119',
    placedAgo: '18 min ago',
    note: 'Her brother collects it',
    fulfillmentStatus: 'processing',
    lines: [
      line('Eggs', 1, 'crate', 6000, true),
      line('Spaghetti', 3, 'pack', 850),
      line('Garden eggs', 2, 'heap', 1000),
    ],
  },
  {
    ...TO_PAY,
    id: 'demo-4',
    number: 'A-1041',
    customer: 'Yaw Darko',
    phone: '027 555 0163',
    placedAgo: '7 min ago',
    note: 'Wants the fish wrapped twice',
    fulfillmentStatus: 'packed',
    lines: [line('Smoked mackerel', 1.2, 'kg', 4000, true), line('Gari', 1, 'bag', 2200, true)],
  },
  {
    id: 'demo-5',
    number: 'A-1038',
    customer: 'Akosua Frimpong',
    phone: '054 555 0105',
    channel: 'walk_in',
    placedAgo: '34 min ago',
    note: 'Comes every morning',
    fulfillmentStatus: 'delivered',
    paymentStatus: 'paid',
    paymentMethod: 'cash',
    lines: [line('Drinking water', 6, 'bottle', 400, true), line('Sugar cubes', 1, 'pack', 1500, true)],
  },
];

/**
 * Copies two levels, ticket and line, which is enough because everything below them is a plain
 * value. A caller may change its copy freely, and the next call still gives the seed as written
 * above.
 */
export const cloneWalkUpSeed = (): WalkUpTicket[] =>
  WALK_UP_SALE_SEED.map((ticket) => ({ ...ticket, lines: ticket.lines.map((one) => ({ ...one })) }));
