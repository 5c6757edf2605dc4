/*
 * Opens the server's side of a run: a store filled from a fixture, with more shelves and
 * customers, and a router that answers calls on it. The store and the calls take their time from
 * the timeline, so the server's clock moves only when the simulation's does. The ids of what is
 * added come from the run's random numbers and go back to the caller, who picks from them.
 */
import { randomBytes } from 'node:crypto';
import { openCalls } from '../../server/calls';
import { Store } from '../../server/data/store';
import { seedTiny, TINY } from '../../server/fixtures/tiny';
import { Faults } from '../../server/http/faults';
import type { Site } from '../../server/http/http-handler';
import { Router } from '../../server/http/router';
import type { Random } from './random';
import type { Timeline } from './timeline';

export interface Shop {
  store: Store;
  site: Site;
  shelfIds: readonly string[];
  customerIds: readonly string[];
}

export const { storeId, products } = TINY;

/** The merchant's server: the calls of the real one, without a port, in the time of the run. */
export function openShop(timeline: Timeline, random: Random): Shop {
  // A function rather than a date, so that each call reads the timeline anew.
  const now = () => new Date(timeline.now);
  const store = new Store({ now });
  seedTiny(store);
  for (const { memberId } of [TINY.cashier, TINY.rep]) {
    store.change({}, (write) => write.put('store_members', { id: memberId, role: 'manager' }));
  }
  for (const id of [TINY.walkInId, TINY.customerId]) {
    store.change({}, (write) => write.put('customers', { id, store_id: storeId, party_type: 'person', town: 'Accra' }));
  }
  // Three ids for shelves, then two for customers, are drawn from the run's own stream. One more
  // here shifts every number drawn from it later, and old seeds then play out differently.
  const shelfIds = ['Drinks', 'Baking', 'Household'].map((name) => addShelf(store, random.uuid(), name));
  const customerIds = ['Adjoa', 'Kwabena'].map((name, index) => addCustomer(store, random.uuid(), name, index));
  const routes = new Router();
  // The key doesn't come from the seed, so what is signed with it differs between two runs of the
  // same seed.
  openCalls(routes, store, { signingKey: randomBytes(32), now, deliver: () => {} });
  return { store, site: { routes, faults: new Faults() }, shelfIds, customerIds: [TINY.customerId, ...customerIds] };
}

function addShelf(store: Store, id: string, name: string): string {
  const shelf = { id, store_id: storeId, name, sort_order: 0, is_active: true };
  store.change({}, (write) => write.put('product_categories', shelf));
  return id;
}

function addCustomer(store: Store, id: string, name: string, index: number): string {
  const phone = `+23324000010${index}`;
  const customer = { id, store_id: storeId, name, phone, party_type: 'person', town: 'Accra', is_active: true, credit_balance_cents: 0 };
  store.change({}, (write) => write.put('customers', customer));
  return id;
}
