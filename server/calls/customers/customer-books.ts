/*
 * Handles who owns a customer and who covers for that owner. A rep claims a free customer, while
 * transfers, covers and the history need the right to manage agents. Each call checks the outlet
 * and the customer before anything else, and claims and transfers share one way of handing over.
 * Claims, new covers and ended covers can be sent twice: the repeat gets the present state back
 * and writes nothing.
 */
import { randomUUID } from 'node:crypto';
import { atNamedOutlet, ownRow, type Right } from '../../auth/access';
import {
  COVERS,
  endCover,
  handOver,
  OWNER_HISTORY,
  openCover,
  openCovers,
} from '../../books/customers/customer-owners';
import { isActiveCustomer } from '../../books/customers/customers';
import { countRecruiting } from '../../books/customers/recruiting';
import type { Row } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { optionalText, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const CUSTOMER = '/stores/:storeId/customers/:customerId';
const MANAGE = 'agents:manage';

/** Whose book a customer is in, and who stands in for that rep meanwhile. */
export function customerBookCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Every call on a single customer passes through here, so none of them can touch the walk-in
  // customer.
  function atCustomer(call: Call, right: Right) {
    const at = atNamedOutlet(services, call, right);
    const customer: Row = ownRow(store, at.outlet, 'customers', call.params.customerId, 'customer');
    if (customer.is_default) throw badRequest("The walk-in customer is in nobody's book.");
    return { ...at, customer };
  }

  // Looks for the member in the customer's own outlet, so a rep who works only elsewhere is
  // refused, as is somebody who is no member at all.
  function requireRep(customer: Row, userId: string): void {
    const member = store.ofOutlet('store_members', String(customer.store_id)).find((row) => row.user_id === userId);
    if (member?.role !== 'agent' || member.status !== 'active') throw badRequest('Choose an active Sales Rep.');
  }

  const give = (customer: Row, ownerId: string | null, reason: string | null, by: string): Row =>
    store.change({}, (write) => handOver(write, store, customer, { ownerId, reason, by }));

  routes.get('/stores/:storeId/customers/recruiting', (call) => {
    const { outlet } = atNamedOutlet(services, call, MANAGE);
    const [month, from, to] = ['month', 'from', 'to'].map((name) => call.query.get(name) ?? '');
    return { data: countRecruiting(store, outlet, { month, from, to }) };
  });

  routes.get('/stores/:storeId/customers/owner-history', (call) => {
    const { outlet } = atNamedOutlet(services, call, MANAGE);
    // A missing, zero or unreadable limit becomes 100, and a negative one becomes 1.
    const most = Math.max(1, Number(call.query.get('limit')) || 100);
    // Takes the end of the list and turns it round, which gives the newest first as long as rows
    // are stored in the order they were added. The slice is a copy, so the reverse leaves the
    // store's list alone.
    return { data: store.ofOutlet(OWNER_HISTORY, outlet.id).slice(-most).reverse() };
  });

  routes.post(`${CUSTOMER}/claim`, (call) => {
    const { customer, member, user } = atCustomer(call, 'customers:update');
    if (member.role !== 'agent') throw forbidden('Only a Sales Rep can claim a customer.');
    if (!isActiveCustomer(customer)) throw notFound('This customer is switched off.');
    // Must come before the check for another owner, or a rep who repeats a claim would be told
    // that the customer is taken.
    if (customer.primary_owner_id === user.id) return { data: customer };
    if (customer.primary_owner_id) {
      throw conflict('This customer belongs to another Sales Rep.', { code: 'CUSTOMER_ALREADY_CLAIMED' });
    }
    return { data: give(customer, user.id, 'Claimed', user.id) };
  });

  routes.post(`${CUSTOMER}/transfer`, (call) => {
    const { customer, user } = atCustomer(call, MANAGE);
    // No new owner means that the customer ends up in nobody's book, and then there is no rep to
    // check.
    const ownerId = optionalText(call.body, 'to_owner_id') ?? null;
    if (ownerId) requireRep(customer, ownerId);
    return { data: give(customer, ownerId, optionalText(call.body, 'reason') ?? null, user.id) };
  });

  routes.get(`${CUSTOMER}/owner-history`, (call) => {
    const { customer, outlet } = atCustomer(call, MANAGE);
    const steps = store.ofOutlet(OWNER_HISTORY, outlet.id).filter((row) => row.customer_id === customer.id);
    // Reversed before it is cut, so the limit keeps the newest steps of this customer and not the
    // oldest.
    return { data: steps.reverse().slice(0, Math.max(1, Number(call.query.get('limit')) || 20)) };
  });

  routes.post(`${CUSTOMER}/covers`, (call) => {
    const { customer, user } = atCustomer(call, MANAGE);
    // A caller that sends its own id can repeat the request. With a random id a repeat never
    // matches the open cover and ends in a conflict.
    const id = optionalText(call.body, 'id') ?? randomUUID();
    const repId = requiredText(call.body, 'rep_user_id');
    requireRep(customer, repId);
    if (repId === customer.primary_owner_id) throw badRequest('This Sales Rep owns the customer already.');
    const open = openCovers(store, customer).find((cover) => cover.rep_user_id === repId);
    // Same rep and same id: the first request got through, so its cover is the answer.
    if (open?.id === id) return { data: open };
    if (open) throw conflict('That Sales Rep covers this customer already.', { code: 'OPEN_COVER_EXISTS' });
    // Finds ended covers and those of other customers as well, so that an id in use is never
    // written over.
    if (store.get(COVERS, id)) throw conflict('This id belongs to another cover.');
    const cover = { id, repId, reason: optionalText(call.body, 'reason') ?? null, by: user.id };
    return { data: store.change({}, (write) => openCover(write, store, customer, cover)) };
  });

  routes.post(`${CUSTOMER}/covers/:coverId/end`, (call) => {
    const { customer } = atCustomer(call, MANAGE);
    const cover = store.get(COVERS, String(call.params.coverId));
    // The cover was looked up by id alone, so its customer has to be compared with the one in the
    // path.
    if (!cover || cover.customer_id !== customer.id) throw notFound('No such cover.');
    // An ended cover is returned as it is and keeps its first end time.
    return { data: cover.ends_at ? cover : store.change({}, (write) => endCover(write, store, cover)) };
  });
}
