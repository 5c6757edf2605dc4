type Reload = 'credit' | 'stock' | 'order' | 'catalog';

/** What a queued change stands for. */
interface OutboxKind {
  /** "order" is a later step or decision about a sale, under the sale's id. */
  about: 'sale' | 'order' | 'account' | 'drawer' | 'customer' | 'field' | 'catalog' | 'stock' | 'settings';
  /** On a card of its own, and before the record's id; null where the table's name stands there. */
  names: readonly [card: string, label: string | null];
  /** It is a movement of goods, or brings some along. */
  goods: 'movement' | 'brings' | null;
  /** Money is never given up. "record": where the server refuses to make one, this device has the only one. */
  money: 'record' | 'part' | null;
  /** It says what was paid or paid back. */
  pays: boolean;
  /** What is loaded anew after it was dropped. */
  reloads: readonly Reload[];
  /** Whether a device sends it whose uploads are paused; "new" only where it makes the record. */
  whilePaused: 'all' | 'new' | null;
  /** Of what was written in one moment, the lower goes first: others refer to it. */
  rank: number;
  /**
   * "outlet": the outlet's id and a colon may stand before its own. "product": a part of a product, whose own fields may
   * name another outlet than the one that the change was made for.
   */
  id: 'plain' | 'outlet' | 'product';
}

export const LAST_RANK = 10;
const LAST = LAST_RANK;

/** A new kind doesn't compile before it has answered every question. */
const kind = (
  about: OutboxKind['about'],
  names: OutboxKind['names'],
  goods: OutboxKind['goods'],
  money: OutboxKind['money'],
  pays: boolean,
  reloads: OutboxKind['reloads'],
  whilePaused: OutboxKind['whilePaused'],
  rank: number,
  id: OutboxKind['id'],
): OutboxKind => ({ about, names, goods, money, pays, reloads, whilePaused, rank, id });

const ALL_BOOKS: readonly Reload[] = ['credit', 'stock', 'order'];

/** What is queued today. The order is that of the lists below, on whose text an index stands. */
// biome-ignore format: a table
const QUEUED = {
  transactions:                kind('sale',     ['Sale', 'Sale'],                       'brings',   'record', true,  ALL_BOOKS,   'all', 5,    'outlet'),
  orders:                      kind('order',    ['Order', 'Order'],                     null,       'record', false, ['order'],   null,  4,    'plain'),
  sales:                       kind('sale',     ['Sale', null],                         null,       'record', true,  [],          null,  6,    'plain'),
  credit_transactions:         kind('account',  ['Customer account entry', null],       null,       'record', true,  ['credit'],  'all', 9,    'plain'),
  payment_allocations:         kind('account',  ['Payment allocation', null],           null,       'part',   false, ['credit'],  'all', LAST, 'plain'),
  payment_balance_allocations: kind('account',  ['Payment allocation', null],           null,       'part',   false, ['credit'],  'all', LAST, 'plain'),
  use_credit_allocations:      kind('account',  ['Payment allocation', null],           null,       'part',   false, ['credit'],  'all', LAST, 'plain'),
  cash_ups:                    kind('drawer',   ['Cash count', null],                   null,       'part',   false, [],          'all', LAST, 'plain'),
  van_settlements:             kind('drawer',   ['Van settlement', null],               null,       'part',   false, [],          null,  LAST, 'plain'),
  fulfillment_adjustments:     kind('order',    ['Order adjustment', 'Short supply'],   null,       'part',   false, [],          null,  7,    'plain'),
  order_cancellations:         kind('order',    ['Cancelled order', 'Cancelled order'], 'brings',   'part',   true,  ALL_BOOKS,   'all', 8,    'plain'),
  customers:                   kind('customer', ['Customer', 'Customer'],               null,       null,     false, [],          'new', 0,    'plain'),
  agent_visits:                kind('field',    ['Shop visit', 'Shop visit'],           null,       null,     false, [],          'all', 3,    'plain'),
  agent_duty_sessions:         kind('field',    ['Duty day', 'Duty day'],               null,       null,     false, [],          'all', 2,    'plain'),
  agent_visit_activities:      kind('field',    ['Visit note', 'Visit note'],           null,       null,     false, [],          null,  LAST, 'plain'),
  products:                    kind('catalog',  ['Product', 'Product'],                 null,       null,     false, ['catalog'], null,  1,    'plain'),
  product_images:              kind('catalog',  ['Change', null],                       null,       null,     false, ['catalog'], null,  LAST, 'product'),
  product_price_tiers:         kind('catalog',  ['Change', null],                       null,       null,     false, ['catalog'], null,  LAST, 'product'),
  product_uom_stacks:          kind('catalog',  ['Change', null],                       null,       null,     false, ['catalog'], null,  LAST, 'product'),
  product_categories:          kind('catalog',  ['Category', null],                     null,       null,     false, ['catalog'], null,  LAST, 'plain'),
  store_products:              kind('catalog',  ['Change', null],                       null,       null,     false, ['catalog'], null,  LAST, 'plain'),
  store_product_sell_options:  kind('catalog',  ['Change', null],                       null,       null,     false, ['catalog'], null,  LAST, 'plain'),
  global_units:                kind('catalog',  ['Change', null],                       null,       null,     false, [],          null,  LAST, 'plain'),
  inventory:                   kind('stock',    ['Stock', 'Stock'],                     'movement', null,     false, ['stock'],   null,  LAST, 'outlet'),
  store_settings:              kind('settings', ['Store settings', null],               null,       null,     false, [],          null,  LAST, 'plain'),
};

export type QueuedKind = keyof typeof QUEUED;

const oldMoney = (name: string) => kind('drawer', [name, null], null, 'part', false, [], null, LAST, 'plain');
const oldLine = kind('sale', ['Sale', null], null, 'part', false, [], null, LAST, 'plain');

/** What only older releases queued. It may still lie in an outbox. */
const OLD = {
  sale_items: oldLine,
  transaction_items: oldLine,
  payments: oldMoney('Payment'),
  refunds: oldMoney('Refund'),
  returns: oldMoney('Return'),
  cheques: oldMoney('Cheque'),
  staff_debts: oldMoney('Staff debt'),
  staff_debt_payments: oldMoney('Staff debt payment'),
  inventory_adjustments: kind('stock', ['Stock', 'Stock move'], null, null, false, ['stock'], null, LAST, 'outlet'),
  order_cancel: kind('order', ['Cancelled order', 'Cancelled order'], null, 'part', false, [], null, LAST, 'plain'),
  store_members: kind('settings', ['Change', null], null, null, false, [], null, LAST, 'plain'),
  stores: kind('settings', ['Change', null], null, null, false, [], null, LAST, 'plain'),
  categories: kind('catalog', ['Category', null], null, null, false, [], null, LAST, 'plain'),
};

const KINDS = new Map<string, OutboxKind>(Object.entries({ ...QUEUED, ...OLD }));

/** Undefined for what neither this release nor an older one queues. */
export const outboxKind = (entityType: string): OutboxKind | undefined => KINDS.get(entityType);

/** The kinds that answer so, in the table's order. */
export const kindsThat = (answer: (kind: OutboxKind) => boolean): readonly string[] =>
  [...KINDS].flatMap(([entityType, known]) => (answer(known) ? entityType : []));

/** Changes of a sale, under whichever of its records. They name it by the id that these share. */
export const SALE_RECORD_TYPES = kindsThat(({ about }) => about === 'sale' || about === 'order');

/** Rows that the server takes from a device whose uploads are paused. */
export function isQuarantineExemptRow(row: { entity_type: string; operation: string }): boolean {
  const sent = outboxKind(row.entity_type)?.whilePaused;
  return sent === 'all' || (sent === 'new' && row.operation === 'create');
}
