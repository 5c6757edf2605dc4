/*
 * Works out the stock history from movement documents at hand: who may see one, whether it fits
 * the filters, how far a transfer has come and how much was moved. The sign of a line's quantity
 * tells the direction, above zero for goods coming in and below for goods going out.
 * transferStatus and localQuantity both build on that: arrived lines show that a transfer has
 * come, and decide which of its two ends is counted. The functions change none of the documents
 * they are given.
 */
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { roundMoved } from './texts';
import type {
  MovementDocument,
  MovementPlace,
  MovementsViewer,
  MovementType,
  MovementTypeFilter,
  StockHistoryApiLine,
  StockHistoryFilters,
  TransferKind,
  TransferStatus,
} from './types';

export type PlacesById = ReadonlyMap<string, MovementPlace>;

const SEE_EVERY_DOCUMENT = ['owner', 'admin', 'merchant_admin', 'manager', 'supervisor', 'storekeeper'];
const CARRY_A_VAN = ['agent', 'sales_rep'];

/**
 * A void is found under "sold" along with the sales. The Record type makes a new filter word fail
 * to compile until its types are listed here.
 */
const TYPES_OF_FILTER: Record<Exclude<MovementTypeFilter, 'all'>, readonly MovementType[]> = {
  transfers: ['transfer'],
  received: ['receive'],
  sold: ['sale', 'void'],
  adjustments: ['adjustment'],
  counts: ['count'],
  settlements: ['settlement'],
};

export const documentKey = ({ type, id }: MovementDocument): string => `${type}:${id}`;

/**
 * Compares plain code units and not by language, so the order is the same on every device.
 */
const plainOrder = (a: string, b: string) => (a < b ? -1 : Number(a > b));

/**
 * Times are compared as text, so they must share one format that sorts by time. The key settles
 * equal times, so the result doesn't hang on the order of the input.
 */
export const oldestFirst = (a: MovementDocument, b: MovementDocument): number =>
  plainOrder(a.at, b.at) || plainOrder(documentKey(a), documentKey(b));

const placeIdsOf = (document: MovementDocument) => [
  document.placeId,
  document.fromPlaceId,
  document.toPlaceId,
  ...document.lines.map((line) => line.placeId),
];

const tookPart = (document: MovementDocument, userId: string) =>
  [
    document.actorUserId,
    document.countedByUserId,
    document.postedByUserId,
    document.shippedByUserId,
    document.receivedByUserId,
  ].includes(userId);

export const seesEveryDocument = (role: string | null): boolean => SEE_EVERY_DOCUMENT.includes(wordOf(role));

/**
 * An unlisted document is hidden from everybody, whatever the role. After that a role that sees
 * everything, or a part taken in the document, is enough; a van carrier also sees what touches
 * their own van, be it on a single line.
 */
export function localDocumentVisible(document: MovementDocument, viewer: MovementsViewer): boolean {
  if (document.isUnlisted) return false;
  if (seesEveryDocument(viewer.role) || (viewer.userId && tookPart(document, viewer.userId))) return true;
  const isOwnVan = (id?: string | null) => viewer.vanLocationIds.some((vanId) => vanId === id);
  return CARRY_A_VAN.includes(wordOf(viewer.role)) && placeIdsOf(document).some(isOwnVan);
}

/**
 * The destination is tested first, so a move from van to van counts as "load_van". An end whose
 * place isn't known matches no type, and the answer falls to "other" unless the remaining end is a
 * van.
 */
export function localTransferKind({ fromPlaceId, toPlaceId }: MovementDocument, places: PlacesById): TransferKind {
  const [from, to] = [fromPlaceId, toPlaceId].map((id) => places.get(id ?? '')?.locationType);
  if (to === 'agent_bag') return 'load_van';
  if (from === 'agent_bag') return 'van_return';
  return from === 'warehouse' && to === 'floor' ? 'warehouse_floor' : 'other';
}

/** Every filter but the dates. */
export function documentMatches(document: MovementDocument, filters: StockHistoryFilters, places: PlacesById): boolean {
  const { type = 'all', transferKind = 'all', placeId, placeSide = 'either', personId, productId } = filters;
  if (type !== 'all' && !TYPES_OF_FILTER[type].includes(document.type)) return false;
  // The transfer kind is heeded only under the "transfers" filter; with "all" it is ignored.
  if (type === 'transfers' && transferKind !== 'all' && localTransferKind(document, places) !== transferKind)
    return false;
  if (personId && !tookPart(document, personId)) return false;
  if (productId && !document.lines.some((line) => line.productId === productId)) return false;
  if (!placeId) return true;
  if (placeSide === 'either') return placeIdsOf(document).includes(placeId);
  // With a side named, the document's own place still counts for either side, but the places of
  // single lines no longer do.
  return [document.placeId, placeSide === 'from' ? document.fromPlaceId : document.toPlaceId].includes(placeId);
}

/**
 * A missing or unreadable quantity adds nothing, where it would otherwise turn the sum into NaN.
 * Rounding comes once, at the end.
 */
const sumOf = (quantities: readonly (number | undefined)[]) =>
  roundMoved(quantities.reduce<number>((sum, quantity) => sum + (Number(quantity) || 0), 0));

const hasCome = (transfer: MovementDocument): boolean => transfer.lines.some((line) => line.qty > 0);

/** Goods of a transfer that was cancelled on its way came back to where they had left. */
const cameBack = ({ fromPlaceId, toPlaceId }: MovementDocument): boolean =>
  Boolean(fromPlaceId) && fromPlaceId === toPlaceId;

/**
 * An explicit flag wins, even when it is false; the lines and places are consulted only where the
 * flag is absent. Cancelling is settled first, since goods that came back can look like an
 * arrival.
 */
export function transferStatus(transfer: MovementDocument): TransferStatus {
  if (transfer.isCancelled ?? cameBack(transfer)) return 'cancelled';
  return (transfer.hasArrived ?? hasCome(transfer)) ? 'received' : 'in_transit';
}

/** What a document moved; with a product named, what it moved of that one. */
export function localQuantity(document: MovementDocument, onlyProductId?: string) {
  const all = document.type === 'transfer' ? transferLines(document) : plainLines(document);
  const lines = onlyProductId ? all.filter((line) => line.product_id === onlyProductId) : all;
  const productCount = new Set(lines.flatMap((line) => line.product_id || [])).size;
  if (onlyProductId || document.type === 'transfer')
    return { lines, productCount, quantity: sumOf(lines.map((line) => line.quantity)) };
  // Lines of -2 and -3 make 5 for a sale. For a count, -2 and +3 make 1, and a net loss stays
  // below zero.
  const net = sumOf(document.lines.map((line) => line.qty));
  const keepsSign = ['count', 'adjustment', 'settlement'].includes(document.type);
  return { lines, productCount, quantity: keepsSign ? net : Math.abs(net) };
}

/**
 * Sales and receipts show bare amounts, so has_left keeps the direction that the lost sign gave: a
 * sale of -2 becomes 2 with has_left true. Counts and adjustments keep their sign instead.
 */
function plainLines({ type, lines, placeId }: MovementDocument): StockHistoryApiLine[] {
  const keepsSign = type === 'count' || type === 'adjustment';
  return lines.map((line) => ({
    product_id: line.productId,
    quantity: roundMoved(keepsSign ? line.qty : Math.abs(line.qty)),
    has_left: !keepsSign && line.qty < 0,
    location_id: line.placeId ?? placeId ?? null,
  }));
}

/** Both ends stand in the ledger: the goods count once, as they arrived or else as they left. */
function transferLines(transfer: MovementDocument): StockHistoryApiLine[] {
  // Lines of -10 and +10 give 10, not 20 or 0. With only the -10 there, the goods are still on
  // their way and count as 10; with -10 and +6, the 6 that arrived count.
  const direction = hasCome(transfer) ? 1 : -1;
  const oneEnd = transfer.lines.filter((line) => line.qty * direction > 0);
  // Several lines of one product become one: 4 and 6 give a single line of 10.
  return [...groupBy(oneEnd, (line) => line.productId)].map(([product_id, lines]) => ({
    product_id,
    quantity: sumOf(lines.map((line) => Math.abs(line.qty))),
    from_location_id: transfer.fromPlaceId ?? null,
    to_location_id: transfer.toPlaceId ?? null,
  }));
}
