/*
 * Answers the calls about van inventories: who holds which van, settling what comes back from one,
 * and reviewing the counts of their contents. The handlers check rights, ownership and whether the
 * caller has seen the latest state, then leave the booking to the functions of books/field, run
 * inside store.change. Settlements and counts share the table van_settlements, where mode tells a
 * return from a count that keeps the goods, and a waiting count goes from pending_review to
 * confirmed or returned. Calls that may arrive twice answer the finished result again.
 */
import { randomUUID } from 'node:crypto';
import { atNamedOutlet, ownRow } from '../../auth/access';
import { namedUnitsOf } from '../../books/catalog/products';
import { closeCount, figuresOf, isClosedCount, lastCountOf, linesOfCount } from '../../books/field/van-counts';
import { refuseOtherFigures, type Settlement, settleVan } from '../../books/field/van-settlements';
import { assignVan, createVan, deleteVan, freeVan, heldIn, unitsIn, vanOf, vansOf } from '../../books/field/vans';
import { cashHeldAt } from '../../books/money/cash-ups';
import { personName } from '../../books/stock/stock-history';
import type { Row, StoreRow } from '../../data/rows';
import { conflict, forbidden, notFound } from '../../http/errors';
import { asInput, optionalName, optionalTime, requiredCents, requiredNumber, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const MANAGES = 'agents:manage';
const SETTLES = 'agents:settle';
const RECENT_COUNTS = 60;

/** The outlet's vans, who has them, and the counts and settlements of what they carry. */
export function fieldStockCalls(routes: Router, services: Services): void {
  const { store } = services;

  // The van is sought only among those of the outlet for which the right was checked, so an id
  // from another outlet gets the same answer as one that doesn't exist.
  function vanNamed(call: Call, right: string) {
    const at = atNamedOutlet(services, call, right);
    const van = vansOf(store, at.outlet.id).find((row) => row.id === call.params.vanId);
    if (!van) throw notFound('There is no such Van Inventory.');
    return { ...at, van };
  }

  // in_use says only that somebody holds the van, not that it is loaded: a van taken from its rep
  // with 4 units inside shows in_use false and unit_count 4.
  function listed(van: Row): Row {
    const rep = store
      .ofOutlet('store_members', String(van.store_id))
      .find((member) => member.user_id === van.assigned_user_id);
    return {
      id: van.id,
      name: van.name,
      code: van.code,
      assigned_user_id: van.assigned_user_id ?? null,
      assignee_name: van.assigned_user_id ? personName(store, van.assigned_user_id) : null,
      assignee_role: rep?.role ?? null,
      sku_count: heldIn(store, van).length,
      unit_count: unitsIn(store, van),
      in_use: Boolean(van.assigned_user_id),
    };
  }

  // The quantities are what the stock records say, in base units, and not what anybody has
  // counted.
  const expectedIn = (van: Row) =>
    heldIn(store, van).map((row) => ({ product_id: row.product_id, expected: row.quantity_base }));

  routes.get('/stores/:storeId/field-stock', (call) => {
    const at = atNamedOutlet(services, call, [MANAGES, SETTLES, 'staff:update', 'staff:create']);
    return { vans: vansOf(store, at.outlet.id).map(listed) };
  });

  routes.post('/stores/:storeId/field-stock', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, MANAGES);
    // A new van starts without a holder; giving it to a rep is a separate call.
    const van = { name: optionalName(call.body, 'name'), userId: null };
    return { van: listed(store.change({ userId: user.id }, (write) => createVan(write, store, outlet.id, van))) };
  });

  routes.post('/stores/:storeId/field-stock/:vanId/assign', (call) => {
    const { outlet, user, van } = vanNamed(call, MANAGES);
    const userId = requiredText(call.body, 'user_id');
    const rep = store.ofOutlet('store_members', outlet.id).find((member) => member.user_id === userId);
    // A user who isn't a member gives undefined here and fails the role test, so a stranger, a
    // cashier and an inactive rep all get the same refusal.
    if (rep?.role !== 'agent' || rep.status !== 'active') {
      throw conflict('Only a sales rep of this outlet can have a Van Inventory.', { code: 'NOT_A_SALES_REP' });
    }
    // The same shape as the field_stock choice that comes with a role change or an invitation. The
    // confirmation is handed on as it came, and assignVan decides whether it is needed.
    const choice = {
      action: 'assign',
      location_id: van.id,
      name: optionalName(call.body, 'name'),
      confirm_in_use: call.body.confirm_in_use,
    };
    store.change({ userId: user.id }, (write) => assignVan(write, store, rep, choice));
    return {};
  });

  routes.post('/stores/:storeId/field-stock/:vanId/unassign', (call) => {
    const { user, van } = vanNamed(call, MANAGES);
    // A van without a holder is already in the wanted state, so a repeated request succeeds and
    // writes nothing.
    if (!van.assigned_user_id) return {};
    // Only a literal true confirms; the string "true" doesn't.
    store.change({ userId: user.id }, (write) => freeVan(write, store, van, call.body.confirm_in_use === true));
    return {};
  });

  routes.delete('/stores/:storeId/field-stock/:vanId', (call) => {
    const at = atNamedOutlet(services, call, MANAGES);
    // Searches all locations of the outlet instead of using vanNamed, so that a van deleted
    // earlier is still found and a repeat is answered as done. The type check keeps the call from
    // touching a location that isn't a van.
    const van = store.ofOutlet('inventory_locations', at.outlet.id).find((row) => row.id === call.params.vanId);
    if (van?.location_type !== 'agent_bag') throw notFound('There is no such Van Inventory.');
    if (!van.deleted_at) store.change({ userId: at.user.id }, (write) => deleteVan(write, store, van));
    return {};
  });

  routes.get('/stores/:storeId/field-stock/mine/preview', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'agents:read');
    const van = vanOf(store, outlet.id, user.id);
    if (!van) throw notFound('You have no Van Inventory at this outlet.');
    return {
      location_id: van.id,
      van_name: van.name,
      lines: expectedIn(van),
      cash_expected_cents: cashHeldAt(store, outlet.id, user.id, store.now().toISOString()),
    };
  });

  routes.get('/stores/:storeId/field-stock/mine/count', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'agents:read');
    // The rep's newest count at this outlet, whatever its status, so one that was sent back shows
    // up here as well. Comparing the cutoffs as text gives time order as long as they are ISO
    // times in one format.
    const [count] = store
      .having('van_settlements', 'rep_user_id', user.id)
      .filter((row) => row.store_id === outlet.id && row.mode === 'keep' && !row.deleted_at)
      .sort((a, b) => String(b.count_cutoff).localeCompare(String(a.count_cutoff)));
    return { count: count ?? null };
  });

  routes.get('/stores/:storeId/field-stock/:vanId/settlement', (call) => {
    const { outlet, van } = vanNamed(call, SETTLES);
    // The caller names the rep they believe has the van. If it changed hands, this fails before
    // any figures are shown, so nobody counts one rep's goods against another's cash.
    const repUserId = repOf(van, call.query.get('rep_user_id'));
    const pending = store
      .having('van_settlements', 'location_id', van.id)
      .find((row) => row.status === 'pending_review' && !row.deleted_at);
    // The manager may never have opened this outlet.
    const lines = expectedIn(van).map((line) => {
      const product_name = store.get('products', String(line.product_id))?.name ?? null;
      return { ...line, product_name, units: namedUnitsOf(store, line.product_id) };
    });
    // last_count_id is meant to come back as after_count_id when the van is settled; that is how
    // settle notices a count made in between.
    return {
      lines,
      cash_expected_cents: cashHeldAt(store, outlet.id, repUserId, store.now().toISOString()),
      pending_review_id: pending?.id ?? null,
      last_count_id: lastCountOf(store, String(van.id))?.id ?? null,
    };
  });

  // Returns the id only if that user holds the van at this moment. A van without a holder fails
  // for any name.
  function repOf(van: Row, named: unknown): string {
    if (typeof named === 'string' && van.assigned_user_id === named) return named;
    throw conflict(`${van.name} belongs to somebody else now.`, { code: 'VAN_CHANGED' });
  }

  /** A settlement that comes again under its id is answered, and moves nothing. */
  function settle(call: Call, right: string, releaseReason?: string) {
    const { outlet, user, van } = vanNamed(call, right);
    const counted = asInput(call.body.counted_by_product);
    // Each product id goes through ownRow, so one product from elsewhere refuses the whole
    // settlement before anything is booked.
    const products = Object.keys(counted).map((id) => String(ownRow(store, outlet, 'products', id, 'product').id));
    // The id may come from the client, and only then can a repeat be recognised; without one, each
    // request counts as a new settlement. A releaseReason is present only when the call came in as
    // a release.
    const settlement: Settlement = {
      id: optionalName(call.body, 'id') ?? randomUUID(),
      repUserId: requiredText(call.body, 'rep_user_id'),
      cashCountedCents: requiredCents(call.body, 'cash_counted_cents'),
      counted: new Map(products.map((id) => [id, requiredNumber(counted, id, { min: 0 })])),
      seen: asInput(call.body.expected_by_product),
      releaseReason,
      by: user.id,
    };
    // This has to come before the check of the holder. A release takes the van from the rep, so
    // its repeat would otherwise be refused as VAN_CHANGED although the work was done.
    const known = store.get('van_settlements', settlement.id);
    if (known) {
      // An id can't be reused for another van, nor for a count after which the rep kept the goods.
      if (known.location_id !== van.id || known.mode !== 'return') throw conflict('This id belongs to another count.');
      refuseOtherFigures(store, known, settlement);
      return { settlement: known };
    }
    repOf(van, settlement.repUserId);
    refuseOwnWork(settlement.repUserId, user.id);
    // Leaving after_count_id out skips this check, while null states that the client saw no
    // earlier count. With a count on record null is therefore a conflict, and with none it passes.
    const seen = call.body.after_count_id;
    if (seen !== undefined && seen !== (lastCountOf(store, String(van.id))?.id ?? null)) {
      throw conflict('Somebody has settled or counted this van since you opened this. Close it, and count again.', {
        code: 'VAN_CHANGED',
      });
    }
    return { settlement: store.change({ userId: user.id }, (write) => settleVan(write, store, van, settlement)) };
  }

  routes.post('/stores/:storeId/field-stock/:vanId/settle', (call) => settle(call, SETTLES));
  // A release runs through the same steps as a settlement; it differs in needing its own right and
  // a written reason.
  routes.post('/stores/:storeId/field-stock/:vanId/release', (call) =>
    settle(call, 'agents:force_release', requiredText(call.body, 'reason')),
  );

  /** A count that waits is compared with what the server has heard by now; a closed one keeps its figures. */
  function reviewOf(count: Row) {
    const figures = count.status === 'pending_review' ? figuresOf(store, count) : undefined;
    const lines = figures?.lines ?? linesOfCount(store, count).map(storedLine);
    // The stored row is spread first so that the fresh cash figure and the lines below replace
    // what it holds. For a count that no longer waits, the stored cash figure is used again.
    return {
      ...count,
      rep_name: personName(store, count.rep_user_id),
      van_name: store.get('inventory_locations', String(count.location_id))?.name ?? null,
      settled_by_name: count.settled_by ? personName(store, count.settled_by) : null,
      cash_expected_cents: figures?.cashExpectedCents ?? count.cash_expected_cents,
      lines: lines.map(({ productId, expected, counted }) => {
        const product_name = store.get('products', productId)?.name ?? null;
        return { product_id: productId, product_name, expected, counted };
      }),
    };
  }

  // Brings stored lines into the shape that figuresOf delivers. It may stand below reviewOf,
  // because that runs only once a call comes in, when this constant is set.
  const storedLine = ({ product_id, expected, counted }: Row) => ({
    productId: String(product_id),
    expected: Number(expected),
    counted: Number(counted),
  });

  routes.get('/stores/:storeId/van-counts', (call) => {
    const { outlet } = atNamedOutlet(services, call, SETTLES);
    const counts = store
      .ofOutlet('van_settlements', outlet.id)
      .filter((count) => !count.deleted_at)
      .sort((a, b) => String(b.count_cutoff).localeCompare(String(a.count_cutoff)));
    const waits = (count: Row) => count.status === 'pending_review';
    // The limit applies only to counts that are done. With 70 waiting and 100 done the answer has
    // 130, the waiting ones first and each group newest first.
    const recent = counts.filter((count) => !waits(count)).slice(0, RECENT_COUNTS);
    return { counts: [...counts.filter(waits), ...recent].map(reviewOf) };
  });

  /** The count as its reviewer saw it. The rep may have counted again meanwhile, under the same id. */
  function reviewed(call: Call) {
    const { outlet, user } = atNamedOutlet(services, call, SETTLES);
    const count = countOf(outlet, call.params.countId);
    // Approving and sending back both pass through here, so neither is open to the rep whose count
    // it is.
    refuseOwnWork(count.rep_user_id, user.id);
    const seen = optionalTime(call.body, 'count_cutoff');
    // Compared as moments and not as text, so 08:00:00Z and 08:00:00.000Z on the same day are
    // equal. A client that sends no cutoff skips the check.
    if (seen && Date.parse(seen) !== Date.parse(String(count.count_cutoff))) {
      throw conflict('The van was counted again meanwhile. Look at the new figures first.', {
        code: 'VAN_COUNT_CHANGED',
      });
    }
    return { count, user };
  }

  const countOf = (outlet: StoreRow, id: unknown) => ownRow(store, outlet, 'van_settlements', id, 'count');

  // Both outcomes test for their own status before calling this. What arrives here either waits
  // for a review or was decided the other way, and the latter is refused.
  const refuseClosed = (count: Row) => {
    if (isClosedCount(count) || count.status !== 'pending_review') {
      throw conflict('This count no longer waits for a review.', { code: 'VAN_COUNT_CLOSED' });
    }
  };

  routes.post('/stores/:storeId/van-counts/:countId/approve', (call) => {
    const { count, user } = reviewed(call);
    // Approving twice gives the same answer twice, while a count that was sent back goes on to
    // refuseClosed and fails.
    if (count.status === 'confirmed') return { count: reviewOf(count) };
    refuseClosed(count);
    return { count: reviewOf(store.change({ userId: user.id }, (write) => closeCount(write, store, count, user.id))) };
  });

  routes.post('/stores/:storeId/van-counts/:countId/send-back', (call) => {
    const { count, user } = reviewed(call);
    const reason = requiredText(call.body, 'reason');
    // A repeat still has to carry a reason, but the one stored the first time stands.
    if (count.status === 'returned') return { count: reviewOf(count) };
    refuseClosed(count);
    // Sending back books no goods or cash here; it records the status, the reason and the time. As
    // the count no longer waits, the answer shows its stored figures.
    const returned = {
      id: count.id,
      status: 'returned',
      return_reason: reason,
      returned_at: store.now().toISOString(),
    };
    return { count: reviewOf(store.change({ userId: user.id }, (write) => write.put('van_settlements', returned))) };
  });
}

/** Also with a pack that gives the right: nobody signs off their own goods and cash. */
function refuseOwnWork(repUserId: unknown, userId: string): void {
  // Guards settling, releasing and both outcomes of a review. It looks at who the rep is and not
  // at any role, so even an owner who drives a van needs somebody else.
  if (repUserId === userId) throw forbidden('Somebody else has to check your van.', { code: 'OWN_VAN' });
}
