/*
 * Walks the till through one field visit, from its start until it is ended elsewhere during a
 * payment. The cart must keep the visit while the payment runs, and must be parked and emptied
 * afterwards. The order of steps matters: the payment flag is set before the visit ends, and
 * cleared once the follower is running.
 */
import { afterEach, expect, it } from 'vitest';
import { productService } from '@/services/catalog/product-service';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { useCartStore, useParkedTillStore } from '@/stores/cart';
import { useNoticeStore } from '@/stores/notices';
import { resetWorkspaceMode, useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { TINY } from '../../../server/testing';
import { goOffline } from '../../../test/offline';
import { beginVisit, startDutySession } from '.';
import { followTillVisit, keepTillVisit } from './till-visit';

const { storeId, cashier, customerId, products } = TINY;
const me = { storeId, agentUserId: cashier.id, coords: { latitude: 5.6, longitude: -0.2 } };
withSignedInCashier();
// These stores outlive a single test, so a visit, cart or parked sale left in them would leak into
// the next one.
afterEach(() => {
  resetWorkspaceMode();
  useCartStore.getState().clearLiveSale();
  useParkedTillStore.getState().clearAllSessions();
});

/**
 * Called anew for each check, because a state object kept from earlier wouldn't show later
 * changes.
 */
const cart = useCartStore.getState;

it('sells for the running visit, and parks what is in the cart when somebody else ends it', async () => {
  goOffline();
  await useWorkspaceModeStore.getState().enterField(cashier.id, storeId);
  await insertRow('customers', { id: customerId, store_id: storeId, name: 'Adjoa', is_active: 1 });
  await startDutySession(me);
  const visit = await beginVisit({ ...me, customerId });
  await keepTillVisit();
  expect(cart()).toMatchObject({
    activeVisit: { visitId: visit.id, customerName: 'Adjoa', ownerUserId: cashier.id },
    checkout: { customerId },
  });

  const { id, name } = products[0];
  await insertRow('products', { id, name, store_id: storeId, price_cents: 4500, is_active: 1 });
  for (const product of await productService.loadRegisterCatalog(storeId))
    cart().addToCart({ product: { ...product, stock_quantity: 9 } });
  expect(cart().items).toHaveLength(1);
  cart().setPaymentProcessing(true);
  // Writes the row directly, past the visit service, so the till has to find out from the
  // database.
  await readRows("UPDATE agent_visits SET status = 'ended' RETURNING id");
  await keepTillVisit();
  // The visit is over, but the payment flag holds the switch back.
  expect(cart().activeVisit).not.toBeNull();

  const stop = followTillVisit();
  cart().setPaymentProcessing(false);
  // Earlier runs that were overtaken wait for this one, so the result can be checked once it
  // resolves.
  await keepTillVisit();
  stop();
  expect(cart()).toMatchObject({ activeVisit: null, items: [], checkout: { customerId: null } });
  // Exactly one: the till was brought in line several times, but the cart may be parked just once.
  expect(useParkedTillStore.getState().sessionsFor(cashier.id, storeId)).toHaveLength(1);
  expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Visit ended' }]);
});
