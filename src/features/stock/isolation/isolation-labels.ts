import { formatGroupedQuantity, fromParts, inParts, roundBaseQuantity } from '@/lib/quantities/base';
import { enteredQuantity } from '@/lib/quantities/entry';
import { pluralUnit } from '@/lib/quantities/packaging';
import type { IsolationBalanceRow } from '@/services/stock/isolation';

export const ISOLATION_WRITE_OFF_LABEL = 'Write off';
export const ISOLATION_RELEASE_LABEL = 'Release to Floor';
export const ISOLATION_TONE = 'warning';

type Held = Pick<IsolationBalanceRow, 'quantity_base' | 'part'>;

export const isolatedUnits = ({ quantity_base, part }: Held): number => inParts(quantity_base, part);

export const isolatedBaseQuantity = (units: number, { quantity_base, part }: Held): number =>
  fromParts(units, quantity_base, part);

export const isolationUnitsLabel = (quantity: number) =>
  `${formatGroupedQuantity(quantity)} ${pluralUnit('unit', quantity)}`;

export const isolationSkuLabel = (row: IsolationBalanceRow) => row.sku || row.barcode || '—';

/** "1.5 cartons". Of less than one, the units say all. */
export function isolationPackagingLabel(row: IsolationBalanceRow): string | null {
  const { packaging_type: pack, units_per_package: size } = row;
  return pack && pack !== 'piece' && size && row.quantity_base >= size
    ? `${(row.quantity_base / size).toFixed(1)} ${pack}s`
    : null;
}

export function isolationRowSubtitle(row: IsolationBalanceRow): string {
  const code = row.sku ? `SKU: ${row.sku}` : row.barcode ? `Barcode: ${row.barcode}` : 'Standard SKU';
  const packs = isolationPackagingLabel(row);
  return packs ? `${code} · (${packs})` : code;
}

/** Not a number when it can't be read. */
export const parseIsolationQty = (text: string): number => roundBaseQuantity(enteredQuantity(text) ?? Number.NaN);

export function isolationQtyError(quantity: number, isolated: number): string | null {
  if (!(quantity > 0)) return 'Enter a quantity greater than 0.';
  return quantity > isolated ? `Cannot take more than the ${isolationUnitsLabel(isolated)} in isolation.` : null;
}
