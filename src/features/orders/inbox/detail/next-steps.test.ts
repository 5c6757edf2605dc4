import { expect, it } from 'vitest';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { previewCash } from '@/lib/checkout/cash-tender';
import { loadOpenOrder } from '@/services/orders/queue';
import { applyTicketCommand } from '@/services/orders/tickets';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../../server/testing';
import { nextSteps } from './offered-actions';

const { storeId, cashier } = TINY;
withOpenTill();

const ACCOUNT = { balanceCents: 0, olderDebts: [], chargeCents: 4000, isNamed: true, formatMoney: String };
const DEPOSIT = { ...previewCash(ACCOUNT, 1000), salePaidCents: 1000, isPartial: true };
const may = { canFulfil: true, canTakePayment: true, canViewAll: true, timezone: 'UTC', currencyCode: 'GHS' };

it.each([
  ['the rest beside a deposit', 'cash', DEPOSIT, ['Ticket', 'Mark delivered']],
  ['cash on delivery', 'cod', {}, ['Mark delivered', 'Collect payment']],
  ['nothing for an order on account', 'on_account', {}, ['Mark delivered']],
])('whoever brings an order finds on its page the way to take %s', async (_, method, more, offered) => {
  const saleId = await sell(cocoaFor(4000, method, 4000, { fulfillmentMode: 'deliver_later', ...more }));
  const viewer = { ...may, storeId, userId: cashier.id, jobRole: 'manager', mode: 'tickets' } as OrdersViewer;
  const who = { ...viewer, deviceWritable: true, online: true };
  for (const type of ['confirm_goods', 'send_out'] as const)
    await applyTicketCommand({ ticketId: saleId, storeId, command: { type }, viewer: who });
  const order = await loadOpenOrder(storeId, saleId, viewer, viewer);
  const stepsOf = (rights: object) =>
    order && nextSteps(order, null, { ...viewer, ...rights }, true).map(({ label }) => label);
  expect(stepsOf({})).toEqual(offered);
  expect(stepsOf({ canTakePayment: false })).toEqual(['Mark delivered']);
});
