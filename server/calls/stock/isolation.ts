/*
 * Shows what lies in an outlet's isolation depot and takes goods out of it, either written off or
 * back to the floor. Both ways out start in takeFromDepot, which checks the request and returns
 * the parts of a movement but moves nothing itself. The handler completes those parts, passes them
 * to moveStock inside one store.change and reads the ledger rows back by id. Ids made from the
 * call's key are what let a repeated call find its earlier row.
 */
import { exceedsAvailable } from '../../../src/lib/quantities/base';
import { atNamedOutlet, ownRow } from '../../auth/access';
import { isNothingOf, stockFigure, toleranceOf } from '../../books/catalog/products';
import { balanceAt, isolationOf, moveStock } from '../../books/stock/stock';
import type { StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { alreadyDone, conflict, notFound } from '../../http/errors';
import { oneOf, optionalText, requiredNumber, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { movementId } from './movement-id';

const WRITE_OFF_REASONS = ['damage', 'expiry', 'loss'];
/**
 * Keeps zero and negative quantities out, so the change built from it is a removal each time.
 */
const LEAST_QUANTITY = 0.0001;

/** The depot in which an outlet's damaged and expired goods wait. Devices put them there by pushed movements. */
export function isolationCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/stores/:storeId/isolation', (call) => {
    const { outlet } = atNamedOutlet(services, call, 'inventory:read');
    return { data: depotRows(store, outlet) };
  });

  routes.post('/stores/:storeId/isolation/write-off', (call) => {
    const { goods, outOfDepot, noted } = takeFromDepot(services, call, 'isolation_write_off');
    // Without a reason_type the goods count as damaged. Expiry is booked under the type "damage"
    // too, so only the reason text still tells the two apart.
    const why = call.body.reason_type === undefined ? 'damage' : oneOf(call.body, 'reason_type', WRITE_OFF_REASONS);
    const movement = {
      ...goods,
      ...outOfDepot,
      type: why === 'loss' ? 'loss' : 'damage',
      reason: noted(`Written off (${why})`),
    };
    store.change({}, (write) => moveStock(write, store, movement));
    return { adjustment: store.get('inventory_adjustments', movement.id) };
  });

  routes.post('/stores/:storeId/isolation/release', (call) => {
    const { goods, outOfDepot, noted } = takeFromDepot(services, call, 'isolation_release');
    const released = { ...goods, type: 'correction', reason: noted('Released from isolation') };
    const out = { ...released, ...outOfDepot };
    // The floor side is a ledger row of its own and needs its own id. It comes from the same key
    // with "floor" in place of the document type, so a repeat finds both rows again.
    const ontoFloor = ownDocument('isolation_release', movementId(goods.storeId, call.body, 'floor'));
    // The sign is turned round: 3 taken out as -3 comes back as 3. This row names no locationId,
    // unlike the one that leaves the depot.
    const back = { ...released, ...ontoFloor, change: -outOfDepot.change };
    store.change({}, (write) => [out, back].map((movement) => moveStock(write, store, movement)));
    return {
      isolation_adjustment: store.get('inventory_adjustments', out.id),
      floor_adjustment: store.get('inventory_adjustments', back.id),
    };
  });
}

const ownDocument = (type: string, id: string) => ({ id, reference: { type, id } });

/**
 * Every check on a removal stands here, before the first write. The parts are returned separately
 * because a release uses goods for two movements but the depot's id, place and change for only
 * one.
 */
function takeFromDepot(services: Services, call: Call, documentType: string) {
  const { store } = services;
  const { outlet, user } = atNamedOutlet(services, call, 'inventory:adjust');
  const quantity = requiredNumber(call.body, 'quantity_base', { min: LEAST_QUANTITY });
  const productId = String(ownRow(store, outlet, 'products', requiredText(call.body, 'product_id'), 'product').id);
  const locationId = isolationOf(store, outlet.id);
  if (!locationId) throw notFound('This outlet has no isolation depot.');
  const held = balanceAt(store, outlet.id, productId, locationId);
  // The document type is part of the id, so one key used for a write-off and for a release gives
  // two different rows.
  const document = ownDocument(documentType, movementId(outlet.id, call.body, documentType));
  const known = store.get('inventory_adjustments', document.id);
  // A key stands for one quantity. After a removal of 5 the row holds -5, so 5 again passes as a
  // repeat and 3 is refused.
  if (known && known.quantity_change !== -quantity) throw alreadyDone(known);
  const isRepeat = known !== undefined;
  // A repeat skips this check, because the first call has already lowered the balance: with 5 held
  // and 5 taken, the same call would now find 0 and fail instead of getting its answer.
  if (!isRepeat && exceedsAvailable(quantity, held, toleranceOf(store, productId)))
    throw conflict(`Only ${stockFigure(store, productId, held)} left in isolation.`, { code: 'INSUFFICIENT_STOCK' });
  const notes = optionalText(call.body, 'notes');
  return {
    goods: { storeId: outlet.id, productId, by: user.id },
    outOfDepot: { ...document, locationId, change: -quantity },
    noted: (reason: string) => (notes ? `${reason}: ${notes}` : reason),
  };
}

function depotRows(store: Store, outlet: StoreRow) {
  const depot = isolationOf(store, outlet.id);
  // Besides empty and negative balances, this drops remainders above zero that isNothingOf counts
  // as nothing for that product.
  return store
    .ofOutlet('inventory_balances', outlet.id)
    .filter((balance) => balance.location_id === depot)
    .filter((row) => Number(row.quantity_base) > 0 && !isNothingOf(store, row.product_id, Number(row.quantity_base)))
    .map(({ product_id, quantity_base }) => {
      const product = store.get('products', String(product_id));
      const names = { product_name: String(product?.name ?? 'Product'), sku: product?.sku, barcode: product?.barcode };
      return { product_id, quantity_base, ...names, ...largestPack(store, String(product_id)) };
    })
    .sort((a, b) => a.product_name.localeCompare(b.product_name));
}

/**
 * Picks the unit with the highest factor: of packs of 6 and 24 it takes 24. Units with a factor of
 * 1 or less are passed over, and a product with no pack is shown in single pieces.
 */
function largestPack(store: Store, productId: string) {
  const [pack] = store
    .all('product_uom_stacks')
    .filter((row) => row.product_id === productId && !row.deleted_at && Number(row.conversion_factor) > 1)
    .sort((a, b) => Number(b.conversion_factor) - Number(a.conversion_factor));
  if (!pack) return { packaging_type: 'piece', units_per_package: 1 };
  const name = pack.display_name ?? store.get('global_units', String(pack.uom_id))?.name ?? 'pack';
  return { packaging_type: String(name).toLowerCase(), units_per_package: Number(pack.conversion_factor) };
}
