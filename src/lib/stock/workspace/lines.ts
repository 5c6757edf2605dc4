import { newId } from '@/lib/ids';
import { addBaseQuantities } from '@/lib/quantities/base';
import type { StockloomSnapshot } from './snapshot';
import type { QtyByUom } from './units';

/** A line of a stock document while it is typed. */
export interface DraftLine {
  key: string;
  /** Empty until a product is picked. */
  productId: string;
  qtyByUom: QtyByUom;
  /** The pack that was chosen. Until then it is the document's usual one. */
  uomId?: string;
  /** How often it was scanned since somebody typed. */
  scans?: number;
  /** Its product, or with one its quantity, is what comes next. Another number asks for it anew. */
  isNext?: number;
}

/** One unit of a line, as it is sent. */
export interface FlatLine {
  productId: string;
  uomId: string;
  /** In that unit. */
  qty: number;
}

export type ProductsById = StockloomSnapshot['productsById'];

export const emptyDraftLine = (productId = ''): DraftLine => ({ key: newId(), productId, qtyByUom: {} });

/** Also where its quantity will be refused. */
export const isFilled = ({ productId, qtyByUom }: DraftLine): boolean =>
  productId !== '' && Object.values(qtyByUom).some((qty) => qty !== 0);

// What a scan puts into a line is a proposal until somebody types: it may only have named the goods.

/** One more of the chosen pack. */
export function withScan<Line extends DraftLine>(line: Line, usualUomId: string): Line {
  const { uomId = usualUomId, scans = 0, qtyByUom } = line;
  return { ...line, uomId, scans: scans + 1, qtyByUom: withMore(qtyByUom, uomId, 1) };
}

/** Several scans were a count, and stay beside what is typed for another pack. A pack that is gone isn't scanned on in. */
export function withTyped<Line extends DraftLine>(line: Line, qtyByUom: QtyByUom, typedUomId: string): Line {
  const uomId = line.uomId !== undefined && line.uomId in qtyByUom ? line.uomId : undefined;
  const isOnlyNamed = line.scans === 1 && uomId !== undefined && uomId !== typedUomId;
  return { ...line, uomId, scans: undefined, qtyByUom: isOnlyNamed ? withMore(qtyByUom, uomId, -1) : qtyByUom };
}

/** Another pack takes the scans along. What was typed stays with its own. */
export function inOtherPack<Line extends DraftLine>(line: Line, uomId: string): Line {
  const { uomId: before = uomId, scans = 0, qtyByUom } = line;
  return { ...line, uomId, qtyByUom: withMore(withMore(qtyByUom, before, -scans), uomId, scans) };
}

const withMore = (qtyByUom: QtyByUom, uomId: string, more: number): QtyByUom => ({
  ...qtyByUom,
  [uomId]: addBaseQuantities([qtyByUom[uomId], more]),
});

/** Of a line that has one pack. */
export const onlyQty = ({ qtyByUom }: DraftLine): number => Object.values(qtyByUom).find((qty) => qty !== 0) ?? 0;

/** Where a line has one pack, another one takes all along. */
export const inOnlyPack = <Line extends DraftLine>(line: Line, uomId: string): Line => ({
  ...line,
  uomId,
  qtyByUom: { [uomId]: onlyQty(line) },
});

export const NO_PRODUCT_REASON = 'Pick a product.';
export const NO_PLACE_REASON = 'Pick Floor or a warehouse.';
export const NO_QTY_REASON = 'Add at least one qty.';

export const lineCountLabel = (count: number): string => `${count} ${count === 1 ? 'line' : 'lines'}`;

/** Each name that says something, once. */
export const distinctNames = (names: readonly string[]): string[] => [
  ...new Set(names.map((name) => name.trim()).filter(Boolean)),
];

/** "26/12/2026, 17:05:09" on the device's clock; a text that is no time stays as it is. */
export function documentTime(time: string | Date): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : date.toLocaleString('en-GB');
}
