import {
  documentKey,
  documentMatches,
  localDocumentVisible,
  localQuantity,
  localTransferKind,
  oldestFirst,
  type PlacesById,
  transferStatus,
} from './documents';
import { localRunningBook, type Names } from './running-book';
import { roundMoved } from './texts';
import type {
  MovementDocument,
  MovementPlace,
  MovementsViewer,
  StockHistoryApiRow,
  StockHistoryFilters,
  StockHistoryPage,
} from './types';
import { localWindow } from './window';

export interface MovementSources {
  documents: readonly MovementDocument[];
  places: readonly MovementPlace[];
  productNames: Pick<ReadonlyMap<string, string>, 'get'>;
  filters: StockHistoryFilters;
  viewer: MovementsViewer;
  timezone: string;
  now?: Date;
  /** Without it, all rows. */
  page?: { size: number; cursor?: string };
}

/** Sorts as the rows do, so a movement that is added meanwhile moves no page. */
const cursorOf = (document: MovementDocument) => `${document.at}|${documentKey(document)}`;

/** A movement that names no place has moved the floor. */
const BLANK_PLACE_NAME = 'Floor';

/** Stock documents as the history that the filters ask for, newest first, in the form in which the server sends it. */
export function projectLocalMovements(sources: MovementSources): StockHistoryPage {
  const projection = projectionOf(sources);
  projection.take(sources.documents);
  return projection.page();
}

/** The same in steps: a server has others to answer while it takes the documents of a year, a portion at a time. */
export function projectionOf(sources: MovementSources) {
  const { documents, productNames, filters, viewer, timezone, now = new Date(), page } = sources;
  const places: PlacesById = new Map(sources.places.map((place) => [place.id, place]));
  const names: Names = {
    product: (id) => productNames.get(id ?? '') ?? null,
    place: (id) => (id ? (places.get(id)?.name ?? null) : BLANK_PLACE_NAME),
  };
  const window = localWindow(filters, now, timezone);
  // Counts add up to their net variance; anything else to the units that moved, in either direction.
  const isVariance = filters.type === 'counts';
  const told: MovementDocument[] = [];
  let quantity = 0;
  return {
    take(portion: readonly MovementDocument[]): void {
      for (const document of portion) {
        if (!documentMatches(document, filters, places) || !localDocumentVisible(document, viewer)) continue;
        if (!window.holds(document.at)) continue;
        told.push(document);
        const moved = localQuantity(document, filters.productId).quantity;
        quantity += isVariance ? moved : Math.abs(moved);
      }
    },

    page(): StockHistoryPage {
      const book = localRunningBook(documents, filters, window, names);
      told.sort((a, b) => oldestFirst(b, a));
      const { cursor, size = told.length } = page ?? {};
      const left = cursor ? told.filter((document) => cursorOf(document) < cursor) : told;
      const last = left.length > size ? left[size - 1] : undefined;
      return {
        rows: left.slice(0, size).map((document) => ({
          ...rowOf(document, filters, places, names),
          place_balances: book && (book.points.get(documentKey(document)) ?? []),
        })),
        next_cursor: last ? cursorOf(last) : null,
        totals: {
          rows: told.length,
          quantity: roundMoved(quantity),
          quantity_kind: isVariance ? 'variance' : 'units',
        },
        balances: book?.balances ?? null,
      };
    },
  };
}

function rowOf(document: MovementDocument, filters: StockHistoryFilters, places: PlacesById, names: Names) {
  const { quantity, productCount, lines } = localQuantity(document, filters.productId);
  const place = (id: string | null = null) => ({ id, name: names.place(id) });
  const row: StockHistoryApiRow = {
    id: documentKey(document),
    type: document.type,
    occurred_at: document.at,
    product_count: productCount,
    quantity,
    quantity_kind: document.type === 'count' ? 'variance' : 'units',
    who: peopleOf(document),
    reason: document.reason,
    lines: lines.map((line) => ({ ...line, product_name: names.product(line.product_id) })),
  };
  if (document.type !== 'transfer') {
    const location_type = places.get(document.placeId ?? '')?.locationType;
    const isSpread = !document.placeId && document.lines.some((line) => line.placeId);
    return { ...row, place: isSpread ? { name: 'Several places' } : { ...place(document.placeId), location_type } };
  }
  const hasLeft = document.lines.some((line) => line.qty < 0);
  const status = transferStatus(document);
  // The ledger doesn't say where goods that came back had been going.
  const goal = document.toPlaceId === document.fromPlaceId ? null : document.toPlaceId;
  return {
    ...row,
    status,
    transfer_kind: localTransferKind(document, places),
    // An end without a ledger row is unknown, and not the floor.
    from_location: document.fromPlaceId || hasLeft ? place(document.fromPlaceId) : null,
    to_location: goal || status === 'received' ? place(goal) : null,
  };
}

function peopleOf(document: MovementDocument): StockHistoryApiRow['who'] {
  const person = (id?: string | null, name?: string | null) => (id || name ? { id, name } : null);
  const actor = person(document.actorUserId, document.actor);
  if (document.type === 'count') {
    const counted_by = person(document.countedByUserId, document.countedBy);
    return { actor, counted_by, posted_by: person(document.postedByUserId, document.postedBy) };
  }
  if (document.type !== 'transfer') return { actor };
  return {
    actor,
    shipped_by: person(document.shippedByUserId ?? document.actorUserId, document.actor),
    received_by:
      transferStatus(document) === 'received' ? person(document.receivedByUserId, document.receivedBy) : null,
  };
}
