/*
 * Pins what the table of kinds leads to: the lists derived from it, which rows a paused device may
 * send, and the text of the push indexes. The expected names are written out by hand, so a changed
 * kind shows up here as a changed list.
 */
import { expect, it } from 'vitest';
import { cyrb53 } from '@/lib/intake/cyrb53';
import { isQuarantineExemptRow } from '@/lib/sync/outbox/kinds';
import {
  DROPPED_ROW_CATALOG_TYPES,
  DROPPED_ROW_CREDIT_TYPES,
  DROPPED_ROW_ORDER_TYPES,
  DROPPED_ROW_STOCK_TYPES,
  NO_DISCARD_OUTBOX_TYPES,
} from './outbox-sql';
import { PUSH_SELECTION_INDEXES } from './push-selection';

const ACCOUNT = 'credit_transactions payment_allocations payment_balance_allocations use_credit_allocations';

it.each([
  [
    'what is never given up',
    NO_DISCARD_OUTBOX_TYPES,
    `transactions orders sales sale_items transaction_items ${ACCOUNT} cash_ups payments refunds returns cheques
     van_settlements staff_debts staff_debt_payments fulfillment_adjustments order_cancellations order_cancel`,
  ],
  ['accounts', DROPPED_ROW_CREDIT_TYPES, `${ACCOUNT} transactions order_cancellations`],
  ['stock', DROPPED_ROW_STOCK_TYPES, 'inventory inventory_adjustments transactions order_cancellations'],
  ['the order', DROPPED_ROW_ORDER_TYPES, 'orders transactions order_cancellations'],
  [
    'the catalogue',
    DROPPED_ROW_CATALOG_TYPES,
    `products product_images product_uom_stacks product_price_tiers product_categories store_products
     store_product_sell_options`,
  ],
])('the table of kinds gives %s', (_what, derived, expected) => {
  // Both sides are sorted, so the order of the kinds is free, but a name that is missing, added or
  // doubled fails.
  expect([...derived].sort()).toEqual(expected.split(/\s+/).sort());
});

it('lets a paused device send money, visits, new customers and cancelled orders', () => {
  // The operation matters for customers: a new one goes out, a changed one waits.
  const isSent = (entity_type: string, operation = 'update') => isQuarantineExemptRow({ entity_type, operation });
  expect(
    ['transactions', 'cash_ups', 'agent_visits', 'agent_duty_sessions', 'order_cancellations'].every((type) =>
      isSent(type),
    ),
  ).toBe(true);
  expect([isSent('customers', 'create'), isSent('customers'), isSent('products'), isSent('orders')]).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

// The text includes the attempt limit and the kinds that are pushed first, so a change to either
// alters this number too.
it('has a new name for the indexes whenever their text changes', () => {
  // An older file keeps an index by its name. Give it a new one, and drop the old one in migrations/repair-lists.ts.
  expect(cyrb53(PUSH_SELECTION_INDEXES)).toBe(5252501374317852);
});
