/*
 * Serves deliveries from suppliers and transfers between places, from the first entry until the
 * goods are posted. Creating either one goes through createOnce, which uses the call's key to tell
 * a repeat from a new document, while readConsignment and readTransfer turn the body into a
 * checked row. Receiving a delivery may first answer with a question about products counted since
 * it came, and then needs a second call. Steps of a transfer are taken in the name of the outlet
 * at the matching end, found by atEnd, which need not be the one that is open. The posting itself
 * is left to the functions from the books.
 */
import { randomUUID } from 'node:crypto';
import { canViewCosts } from '../../../src/lib/catalog/product-permissions';
import { type AtOutlet, atNamedOutlet, atOutlet, ownRow, requireRight } from '../../auth/access';
import { may } from '../../auth/roles';
import { unitsOf } from '../../books/catalog/products';
import { isArchived } from '../../books/closing';
import { refuseClosedPlace } from '../../books/stock/serving';
import { floorOf } from '../../books/stock/stock';
import {
  atTodaysSize,
  cancelTransfer,
  costOfDelivery,
  countedSinceItCame,
  destinationOf,
  orderedInBase,
  packSize,
  previewReceipt,
  receiveConsignment,
  receiveTransfer,
  refuseOffCatalog,
  refuseShortSource,
  shipTransfer,
  timeOfDocument,
  withoutCosts,
} from '../../books/stock/stock-documents';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { alreadyDone, badRequest, forbidden, notFound } from '../../http/errors';
import {
  type Input,
  inputList,
  optionalCents,
  optionalFlag,
  optionalText,
  requiredNumber,
  requiredText,
  textList,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const MOST_OF_A_UNIT = 1e9;
/**
 * Each key becomes the last part of a route below. "receive" is also compared by name there,
 * because it alone belongs to the destination.
 */
const TRANSFER_STEPS = { ship: shipTransfer, receive: receiveTransfer, cancel: cancelTransfer };

const SEES_DELIVERIES = ['warehouse:read', 'warehouse:update'];
/** Older deliveries stand in the report of received stock. */
const DELIVERIES_LISTED = 200;
/**
 * Wider than the list for deliveries: somebody with only a transfer right sees transfers but no
 * deliveries.
 */
const SEES_TRANSFERS = ['warehouse:read', 'warehouse:update', 'warehouse:transfer_in', 'warehouse:transfer_out'];

/** Deliveries from suppliers, and transfers between places, also of two outlets. */
export function stockDocumentCalls(routes: Router, services: Services): void {
  const { store } = services;
  const stepBy = ({ user }: AtOutlet) => ({ by: user.id, newId: randomUUID });

  /**
   * A document that comes again with its key isn't made a second time. One that hasn't moved goods takes over what was
   * changed meanwhile; afterwards the device learns what was moved.
   */
  function createOnce(table: string, { outlet, user }: AtOutlet, body: Input, columns: () => Row): Row {
    const key = optionalText(body, 'idempotency_key');
    // Keys are looked up within one outlet, so the same key at two outlets makes two documents.
    const known = key && store.ofOutlet(table, outlet.id).find((row) => row.idempotency_key === key);
    // These two statuses mean that no goods have moved. Only here and for a new document is
    // columns called; a repeat of a posted one isn't read again, as its own goods may since have
    // left the source and the stock check would refuse it.
    if (known && ['ordered', 'pending'].includes(String(known.status))) {
      // Reading a transfer again works out a fresh number. If TR-0005 is changed after two more
      // were made, columns would say TR-0008, so the old number is put back. A delivery's number
      // is typed by the person and may change.
      const number = table === 'stock_transfers' && { reference_number: known.reference_number };
      return store.change({}, (write) => write.put(table, { ...columns(), ...number, id: known.id }));
    }
    // Costs are taken out of the refusal, since it goes to the caller without passing through
    // asSeenBy.
    if (known && contentOf(known) !== contentOf(body)) throw alreadyDone(withoutCosts(known));
    if (known) return known;
    // The id, outlet, author and key come after the columns, so nothing read from the body can
    // replace them.
    const row = {
      ...columns(),
      id: randomUUID(),
      store_id: outlet.id,
      created_by: user.id,
      idempotency_key: key ?? null,
    };
    return store.change({}, (write) => write.put(table, row));
  }

  routes.get('/warehouse/consignments', (call) => {
    const { outlet, member } = atNamedOutlet(services, call, SEES_DELIVERIES);
    const all = newestFirst(store.ofOutlet('consignments', outlet.id));
    const isPosted = ({ status }: Row) => status === 'received';
    // Open deliveries are all kept, however old, because somebody still has to receive them. The
    // limit counts received ones alone, newest first.
    const listed = new Set([
      ...all.filter((row) => !isPosted(row)),
      ...all.filter(isPosted).slice(0, DELIVERIES_LISTED),
    ]);
    // Filtering the sorted list keeps its order by date; going through the set would put all open
    // deliveries before the received ones. Received rows lose their items only after asSeenBy has
    // had the whole row, and open ones are shown at today's pack sizes.
    return all
      .filter((row) => listed.has(row))
      .map((row) =>
        isPosted(row)
          ? withoutItems(asSeenBy(store, member, row))
          : withDestination(store, asSeenBy(store, member, atTodaysSize(store, row))),
      );
  });

  routes.post('/warehouse/consignments', (call) => {
    const at = atNamedOutlet(services, call, 'warehouse:update');
    const made = createOnce('consignments', at, call.body, () => readConsignment(store, at.outlet, call.body));
    return asSeenBy(store, at.member, made);
  });

  routes.post('/warehouse/consignments/:id/receive', (call) => {
    const at = atNamedOutlet(services, call, 'warehouse:update');
    const consignment = ownRow(store, at.outlet, 'consignments', call.params.id, 'delivery');
    // A delivery already received skips this, so repeating the call doesn't fail only because the
    // place was closed afterwards.
    if (consignment.status !== 'received') refuseClosedDestination(store, at.outlet, consignment);
    // Older devices don't ask, and add all of it.
    const counted = optionalFlag(call.body, 'may_ask') ? [...countedSinceItCame(store, consignment).keys()] : [];
    // Deleted products are left out of the question. If no others were counted, the list is empty
    // and the receipt goes ahead.
    const counted_since = counted
      .map((id) => store.get('products', id))
      .flatMap((product) => (product && !product.deleted_at ? [{ id: product.id, name: product.name ?? null }] : []));
    // Returns before any write, so the delivery is still open. The device has to call again
    // without may_ask, naming in in_stock what the counts had already found.
    if (counted_since.length > 0) return { ...asSeenBy(store, at.member, consignment), counted_since };
    const inStock = textList(call.body, 'in_stock');
    return asSeenBy(
      store,
      at.member,
      store.change({}, (write) => receiveConsignment(write, store, consignment, stepBy(at), inStock)),
    );
  });

  routes.post('/warehouse/transfers', (call) => {
    const { body } = call;
    // The source outlet comes from the body, so the caller's access and right are checked there
    // and not at the destination.
    const at = atOutlet(services, call, requiredText(body, 'source_store_id'));
    requireTransferRight(store, at, body);
    return createOnce('stock_transfers', at, body, () => readTransfer(store, at.outlet, body));
  });

  /** Fails for whoever may not take the step. */
  function atStep(open: AtOutlet, transfer: Row, isReceipt: boolean): AtOutlet {
    // Receiving belongs to the destination; shipping and cancelling belong to the source. The
    // right is then checked against the person's job at that end.
    const at = atEnd(store, open, isReceipt ? destinationOf(transfer) : String(transfer.store_id));
    requireTransferRight(store, at, transfer, isReceipt ? ['warehouse:transfer_in'] : []);
    return at;
  }

  for (const [name, take] of Object.entries(TRANSFER_STEPS)) {
    routes.post(`/warehouse/transfers/:id/${name}`, (call) => {
      const open = atNamedOutlet(services, call);
      const transfer = transferOf(store, open, call.params.id);
      const isReceipt = name === 'receive';
      const at = atStep(open, transfer, isReceipt);
      // Only a shipped transfer can be about to bring goods in. Other statuses go on to the step
      // itself, so a repeat isn't stopped by a place that closed later.
      if (isReceipt && transfer.status === 'shipped') refuseClosedDestination(store, at.outlet, transfer);
      return store.change({}, (write) => take(write, store, transfer, stepBy(at)));
    });
  }

  routes.get('/warehouse/transfers', (call) => {
    const { outlet } = atNamedOutlet(services, call, SEES_TRANSFERS);
    const isOpen = ({ status }: Row) => status === 'pending' || status === 'shipped';
    // A transfer is stored under its source, so the list searches all transfers; looking only at
    // the outlet's own rows would leave out what is on its way to it.
    const touches = (row: Row) => row.store_id === outlet.id || destinationOf(row) === outlet.id;
    const open = store.all('stock_transfers').filter((row) => isOpen(row) && touches(row));
    return newestFirst(open).map((row) => withoutItems(withOutletNames(store, row)));
  });

  /** Where goods can be sent: each outlet of the organisation, and its floor. */
  routes.get('/warehouse/stores', (call) => {
    const { outlet } = atNamedOutlet(services, call, SEES_TRANSFERS);
    return store
      .all('stores')
      .filter((row) => row.merchant_id === outlet.merchant_id && !row.deleted_at && !isArchived(store, row))
      .map(({ id, name }) => ({ id, name, floor_location_id: floorOf(store, id) ?? null }));
  });

  routes.get('/warehouse/transfers/:id', (call) => {
    const open = atNamedOutlet(services, call, SEES_TRANSFERS);
    const transfer = transferOf(store, open, call.params.id);
    // Hides the imported may inside this handler. It tries the same check that the real step
    // makes, so the two flags agree with what a step would allow, and any refusal becomes false.
    const may = (isReceipt: boolean) => {
      try {
        return Boolean(atStep(open, transfer, isReceipt));
      } catch {
        return false;
      }
    };
    // Pack sizes are brought up to date only while nothing has left. After shipping, the stored
    // quantities are shown.
    const shown = transfer.status === 'pending' ? atTodaysSize(store, transfer) : transfer;
    return { ...withOutletNames(store, shown), can_send: may(false), can_receive: may(true) };
  });
  routes.get('/warehouse/transfers/:id/receive-preview', (call) =>
    previewReceipt(store, transferOf(store, atNamedOutlet(services, call, SEES_TRANSFERS), call.params.id)),
  );
}

/** What is moved, from where and to where. A note or a date makes it no other document. */
const contentOf = (document: Input): string =>
  JSON.stringify([
    document.supplier_id ?? null,
    document.source_location_id ?? null,
    document.destination_location_id,
    inputList(document, 'items')
      .map((item) => [
        item.product_id,
        item.uom_id,
        Number(item.quantity_ordered ?? item.quantity),
        item.cost_per_unit ?? null,
      ])
      .sort((a, b) => String(a).localeCompare(String(b))),
  ]);

/**
 * Rows with the same time are ordered by id, so the list doesn't change between calls and the cut
 * after the newest 200 falls in the same place.
 */
const newestFirst = (rows: readonly Row[]): Row[] =>
  rows
    .filter((row) => !row.deleted_at)
    .sort(
      (a, b) =>
        String(timeOfDocument(b)).localeCompare(String(timeOfDocument(a))) || String(a.id).localeCompare(String(b.id)),
    );

/** What a delivery cost is for those who may see costs. */
function asSeenBy(store: Store, member: AtOutlet['member'], delivery: Row): Row {
  // The permission check asks for a resource and an action separately, while rights here are one
  // text with a colon between them.
  if (canViewCosts((resource, action) => may(member, `${resource}:${action}`)))
    return { ...delivery, total_cost: costOfDelivery(store, delivery) };
  // total_cost is present but null, so the answer has the same field for everyone.
  return { ...withoutCosts(delivery), total_cost: null };
}

const withoutItems = ({ items, ...row }: Row) => row;

/** Whoever posts a delivery sees what goes where. */
const withDestination = (store: Store, delivery: Row): Row => ({
  ...delivery,
  destination_location_name: store.get('inventory_locations', String(delivery.destination_location_id))?.name ?? null,
});

const withOutletNames = (store: Store, transfer: Row): Row => ({
  ...transfer,
  destination_store_id: destinationOf(transfer),
  source_store_name: store.get('stores', String(transfer.store_id))?.name ?? null,
  destination_store_name: store.get('stores', destinationOf(transfer))?.name ?? null,
});

/** A transfer that leaves the outlet or comes to it, or between two others of which the person works at one. */
function transferOf(store: Store, { outlet, user }: AtOutlet, id: unknown): Row {
  // Looks at both ends of the transfer. A deleted or unknown one has no ends, so it belongs to
  // nobody and gives the same answer as one of another merchant or between outlets where the
  // person doesn't work.
  const transfer = store.get('stock_transfers', String(id));
  const ends = transfer && !transfer.deleted_at ? [String(transfer.store_id), destinationOf(transfer)] : [];
  const isOfMerchant = store.get('stores', ends[0] ?? '')?.merchant_id === outlet.merchant_id;
  const isTheirs = ends.some((storeId) => storeId === outlet.id || workerAt(store, storeId, user.id));
  if (!transfer || !isOfMerchant || !isTheirs) throw notFound('There is no such transfer.');
  return transfer;
}

/**
 * Both conditions must hold, because a suspended member still has is_active set.
 */
const workerAt = (store: Store, storeId: string, userId: string) =>
  store
    .ofOutlet('store_members', storeId)
    .find((member) => member.user_id === userId && member.status === 'active' && member.is_active);

/** Goods are sent by the outlet that they leave and received by the one that they come to, whichever is open. */
function atEnd(store: Store, open: AtOutlet, storeId: string): AtOutlet {
  if (storeId === open.outlet.id) return open;
  // The person needs an active membership at the other end; working at the open outlet gives no
  // right there. The returned value swaps in that outlet and that member, so later checks and
  // writes use them.
  const [outlet, member] = [store.get('stores', storeId), workerAt(store, storeId, open.user.id)];
  if (!outlet || !member) throw forbidden(`Only the team of ${outlet?.name} can do this.`, { code: 'OTHER_OUTLET' });
  return { ...open, outlet, member };
}

/** The place may have been closed since the document was made. */
function refuseClosedDestination(store: Store, outlet: StoreRow, { destination_location_id }: Row): void {
  const place = store.get('inventory_locations', String(destination_location_id));
  if (place) refuseClosedPlace(store, outlet, place);
}

/** Who manages the sales reps may load and unload their vans. */
function requireTransferRight(store: Store, { member }: AtOutlet, transfer: Input, more: readonly string[] = []): void {
  // The transfer may be a request body or a stored row; both use the same two keys, so one check
  // serves creating and each later step.
  const isVan = (key: string) =>
    store.get('inventory_locations', optionalText(transfer, key) ?? '')?.location_type === 'agent_bag';
  const involvesVan = isVan('source_location_id') || isVan('destination_location_id');
  // agents:manage is accepted only when a van stands at one of the ends. Between a floor and a
  // warehouse it doesn't help.
  requireRight(member, ['warehouse:transfer_out', ...(involvesVan ? ['agents:manage'] : []), ...more]);
}

function readConsignment(store: Store, outlet: StoreRow, body: Input): Row {
  const supplier = ownRow(store, outlet, 'suppliers', body.supplier_id, 'supplier');
  const date = requiredText(body, 'expected_delivery_date');
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date))
    throw badRequest('The delivery date must be a date.', { errors: { expected_delivery_date: 'a date' } });
  // A price is optional, and null records that none was given. contentOf compares it too, so a
  // changed price makes a posted delivery a different one.
  const items = itemsOf(body).map((item) => ({
    ...readGoods(store, outlet, item, 'quantity_ordered'),
    cost_per_unit: optionalCents(item, 'cost_per_unit') ?? null,
  }));
  // The supplier's name is copied beside the id, so the document carries the name as it was when
  // read. The status "ordered" is what lets createOnce take over later changes.
  return {
    supplier_id: supplier.id,
    vendor_name: supplier.name,
    reference_number: requiredText(body, 'reference_number'),
    expected_delivery_date: date,
    destination_location_id: placeOf(store, outlet, body.destination_location_id).id,
    status: 'ordered',
    items,
  };
}

/** One row of numbers for the organisation: outlets send goods to each other, and from the same warehouse. */
function nextTransferNumber(store: Store, { merchant_id }: StoreRow): string {
  // Counts the transfers of every outlet of the merchant, without leaving out deleted ones, so
  // that deleting doesn't free a number. With 12 known the next is TR-0013; beyond 9999 the number
  // simply gets longer.
  const known = store
    .all('stock_transfers')
    .filter((transfer) => store.get('stores', String(transfer.store_id))?.merchant_id === merchant_id);
  return `TR-${String(known.length + 1).padStart(4, '0')}`;
}

function readTransfer(store: Store, outlet: StoreRow, body: Input): Row {
  const receiver = store.get('stores', requiredText(body, 'destination_store_id'));
  // An unknown outlet fails here as well, since its merchant is undefined, and gets the same
  // answer as one of another merchant.
  if (receiver?.merchant_id !== outlet.merchant_id) throw notFound('There is no such outlet.');
  const source = placeOf(store, outlet, body.source_location_id);
  // The place is checked against the receiving outlet, not the sending one, or the receiver's
  // floor would be refused.
  const destination = placeOf(store, receiver, body.destination_location_id);
  // Two outlets can name the same warehouse, so different outlets don't guarantee different
  // places.
  if (source.id === destination.id) throw badRequest('Source and destination must be different.');
  const transfer = {
    store_id: outlet.id,
    destination_store_id: receiver.id,
    reference_number: nextTransferNumber(store, outlet),
    source_location_id: source.id,
    source_location_name: source.name,
    destination_location_id: destination.id,
    destination_location_name: destination.name,
    notes: optionalText(body, 'notes') ?? null,
    status: 'pending',
    items: itemsOf(body).map((item) => readGoods(store, outlet, item, 'quantity')),
  };
  // Both checks take the finished document with its items in base units, and run before createOnce
  // stores anything.
  refuseOffCatalog(store, transfer);
  refuseShortSource(store, transfer);
  return transfer;
}

/** The outlet's floor, one of its vans, or a warehouse of its merchant. */
function placeOf(store: Store, outlet: StoreRow, id: unknown): Row {
  const place = ownRow(store, outlet, 'inventory_locations', id, 'place');
  // The isolation depot belongs to the outlet but isn't a place for deliveries or transfers; goods
  // leave it through calls of their own. A warehouse passes without being tied to this outlet.
  const isOwn = place.store_id === outlet.id && place.location_type !== 'isolation';
  if (!isOwn && place.location_type !== 'warehouse') throw notFound('There is no such place.');
  refuseClosedPlace(store, outlet, place);
  return place;
}

function itemsOf(body: Input): Input[] {
  const items = inputList(body, 'items');
  // An empty document would otherwise be stored and could be posted without moving anything.
  if (items.length === 0) throw badRequest('Name at least one product.', { code: 'NO_ITEMS' });
  return items;
}

/** A product without units is counted in the unit "unit". */
function readGoods(store: Store, outlet: StoreRow, item: Input, quantityKey: string) {
  const product = ownRow(store, outlet, 'products', item.product_id, 'product');
  const uomId = requiredText(item, 'uom_id');
  const unit = unitsOf(store, product.id).find((row) => row.uom_id === uomId);
  // The size decides whether the unit exists for this product. The unit's row may be absent even
  // so, which is why it is read with care below.
  const size = packSize(store, product.id, uomId);
  if (!size) throw badRequest(`${product.name} has no such unit.`, { errors: { uom_id: 'unknown' } });
  const quantity = requiredNumber(item, quantityKey, { min: 0.01, max: MOST_OF_A_UNIT });
  // Fractions need a unit that is marked for them: 2.5 passes for a fractional unit and is refused
  // for others, also when there is no unit row.
  if (!unit?.is_fractional && !Number.isInteger(quantity))
    throw badRequest(`${product.name} moves in whole units only.`, { errors: { [quantityKey]: 'a whole number' } });
  // Names are copied into the line as they are now. The quantity is stored as quantity_ordered for
  // transfers too, although their body calls it quantity, which is why contentOf accepts either
  // name.
  return {
    product_id: String(product.id),
    product_name: product.name ?? null,
    sku: product.sku ?? null,
    uom_id: uomId,
    selected_uom_name: unit?.display_name ?? store.get('global_units', uomId)?.name ?? null,
    quantity_ordered: quantity,
    ...orderedInBase(quantity, size),
  };
}
