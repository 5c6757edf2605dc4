/*
 * Groups an outlet's orders into batches that one member picks and packs, and moves such a batch
 * through its stages. Each route first checks the outlet and the right, then reads or changes the
 * batch through the order books. Which orders belong to a batch is asked of the books whenever it
 * is needed, so counts and lists follow the current state. Creating and reassigning share one rule
 * for who can be given the work.
 */
import { randomUUID } from 'node:crypto';
import { buildLocalBatchCode } from '../../../src/lib/orders/batches';
import { isAtOrPast } from '../../../src/lib/orders/fulfillment-stages';
import { type AtOutlet, atNamedOutlet, findOwnRow, ownRow, requireRight } from '../../auth/access';
import { may } from '../../auth/roles';
import {
  advanceBatch,
  BATCHES,
  giveOrder,
  noteAssignee,
  openBatch,
  ordersOfBatch,
  packersOf,
  pickListOf,
  standingOfOrder,
} from '../../books/orders/orders';
import type { Row } from '../../data/rows';
import { badRequest, conflict, HttpError } from '../../http/errors';
import { optionalText, requiredText, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const PATH = '/stores/:storeId/fulfillment-batches';
const FULFIL = 'orders:fulfill';

/** Orders that one person picks and packs together. */
export function batchCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Finds the batch among the outlet's own, so an id from another outlet does not get through.
  function atBatch(call: Call, right: string) {
    const at = atNamedOutlet(services, call, right);
    return { ...at, batch: ownRow(store, at.outlet, BATCHES, call.params.batchId, 'batch') };
  }

  // Agents can name nobody but themselves. Others can name any active member of the outlet who may
  // read orders, since the assignee has to open them to do the work.
  function assigneeOf(call: Call, { outlet, user, member }: AtOutlet): string {
    const id = requiredText(call.body, 'assigned_to');
    if (id !== user.id && member.role === 'agent')
      throw new HttpError(403, { error: 'You can only assign orders to yourself.' });
    const assignee = store
      .ofOutlet('store_members', outlet.id)
      .find((row) => row.user_id === id && row.status === 'active');
    if (!assignee) throw badRequest('That person does not work at this outlet.');
    if (!may(assignee, 'orders:read')) throw badRequest('That person cannot open orders.');
    return id;
  }

  // Adds the count and the assignee's names at reading time, so they are not stored and cannot go
  // stale. The name is null when the user is unknown or has no name.
  function listed(batch: Row) {
    const user = store.get('users', String(batch.assigned_to));
    return {
      ...batch,
      order_count: ordersOfBatch(store, batch).length,
      assigned_to_name: [user?.first_name, user?.last_name].filter(Boolean).join(' ') || null,
      assigned_to_username: user?.username ?? null,
    };
  }

  const withItems = (batch: Row) => ({
    batch: listed(batch),
    items: ordersOfBatch(store, batch).map((sale_id) => ({ sale_id })),
  });

  routes.post(PATH, (call) => {
    const at = atNamedOutlet(services, call, FULFIL);
    // An order named twice is taken once, or the comparison with an earlier batch below would fail
    // on the extra id.
    const saleIds = [...new Set(textList(call.body, 'sale_ids'))];
    if (saleIds.length === 0) throw badRequest('A batch needs at least one order.');
    const assigned_to = assigneeOf(call, at);
    // The answer was lost, and the same person asks again.
    const earlier = store.get(BATCHES, String(store.get('sales', saleIds[0] ?? '')?.fulfillment_batch_id));
    // The first order is enough to find the earlier batch, because in a true repeat all of them
    // are in it.
    const isRepeat = earlier?.created_by === at.user.id && earlier.assigned_to === assigned_to;
    // Sorted ids are compared, so b and a match a batch of a and b. A batch of a, b and c does not
    // match them; the request then goes on to the loop, which refuses a as taken. The request's
    // own order is kept for the answer by sorting a copy.
    if (isRepeat && ordersOfBatch(store, earlier).sort().join() === saleIds.toSorted().join())
      return { batch: listed(earlier), sale_ids: saleIds };
    // All orders are checked before anything is written, so one bad order refuses the whole batch.
    for (const id of saleIds) {
      const sale = findOwnRow(store, at.outlet, 'sales', id);
      if (!sale) throw new HttpError(404, { error: 'Some orders were not found.', code: 'sales_not_found' });
      const standing = standingOfOrder(store, id);
      // An order is in one batch at a time, and one that needs no fulfilment has nothing to pick.
      const isFree = !sale.fulfillment_batch_id && sale.fulfillment_status !== 'not_required';
      if (!isFree || standing === 'cancelled' || isAtOrPast(standing, 'packing')) {
        throw conflict('One of these orders is cancelled or taken up already.', { code: 'order_not_batchable' });
      }
    }
    // The code is for people to read and holds a random part; the batch is identified by its id.
    const code = buildLocalBatchCode(at.outlet.name, store.now(), Math.random());
    const batch = {
      id: randomUUID(),
      code,
      store_id: at.outlet.id,
      assigned_to,
      created_by: at.user.id,
      notes: optionalText(call.body, 'notes'),
    };
    return { batch: listed(store.change({}, (write) => openBatch(write, store, batch, saleIds))), sale_ids: saleIds };
  });

  routes.get(PATH, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'orders:read');
    const status = call.query.get('status');
    // A batch has work while at least one of its orders is not yet shipped. One without orders has
    // none.
    const hasWork = (batch: Row) =>
      ordersOfBatch(store, batch).some((id) => !isAtOrPast(standingOfOrder(store, id), 'shipped'));
    // Finished batches are left out unless the query sets active to 0. The status filter applies
    // either way.
    const batches = store
      .ofOutlet(BATCHES, outlet.id)
      .filter((batch) => (!status || batch.status === status) && (call.query.get('active') === '0' || hasWork(batch)));
    // Reversing works in place, on the new array that the filter made.
    return { batches: batches.reverse().map(listed) };
  });

  routes.get(`${PATH}/:batchId`, (call) => {
    const { batch } = atBatch(call, 'orders:read');
    return { ...withItems(batch), aggregate: pickListOf(store, batch) };
  });

  // Each step names the stage that follows it: once picking is done, the orders are at packing.
  for (const [step, stage] of [
    ['mark-picked', 'packing'],
    ['mark-packed', 'packed'],
  ] as const) {
    routes.post(`${PATH}/:batchId/${step}`, (call) => {
      const { batch, user, member } = atBatch(call, 'orders:read');
      // The assignee gets by with the right to read orders. Anybody else needs the right to fulfil
      // them.
      if (batch.assigned_to !== user.id) requireRight(member, FULFIL);
      return withItems(store.change({}, (write) => advanceBatch(write, store, batch, stage)));
    });
  }

  routes.patch(`${PATH}/:batchId/reassign`, (call) => {
    // The rest holds the outlet, user and member, which is what the assignee check needs.
    const { batch, ...at } = atBatch(call, FULFIL);
    const assigned_to = assigneeOf(call, at);
    // Orders and batch change in one write, so that they name the same assignee afterwards.
    const changed = store.change({}, (write) => {
      for (const id of ordersOfBatch(store, batch)) {
        // Marketplace orders are also given over to the new person; the assignee is noted on the
        // others and on these alike.
        if (store.get('sales', id)?.origin_platform === 'marketplace') giveOrder(write, store, id, assigned_to);
        noteAssignee(write, store, id, assigned_to);
      }
      // The earlier packers are worked out from the batch as it was loaded, before the new
      // assignee is put on it.
      const given = { assigned_to, earlier_packers: packersOf(batch), assigned_at: store.now().toISOString() };
      return write.put(BATCHES, { id: batch.id, ...given });
    });
    return withItems(changed);
  });
}
