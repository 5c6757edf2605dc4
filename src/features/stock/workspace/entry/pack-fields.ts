import type { QtyByUom, StockloomProduct, StockloomUom } from '@/lib/stock/workspace';
import type { QtyInputProps } from './QtyInput';

export interface PackEntryProps {
  product: StockloomProduct;
  qtyByUom: QtyByUom;
  /** Gets every unit of the product and no other, and which one was typed. */
  onChange(qtyByUom: QtyByUom, typedUomId: string): void;
  accessibilityPrefix: string;
}

/** What the field of one unit takes. */
export function unitField(
  { product, qtyByUom, onChange, accessibilityPrefix }: PackEntryProps,
  unit: StockloomUom,
): QtyInputProps {
  return {
    value: qtyByUom[unit.id] ?? 0,
    onChange: (qty) =>
      onChange(
        Object.fromEntries(product.uoms.map(({ id }) => [id, id === unit.id ? qty : (qtyByUom[id] ?? 0)])),
        unit.id,
      ),
    accessibilityLabel: `${accessibilityPrefix} ${product.name} ${unit.label}`,
    allowFraction: unit.isFractional,
    unitLabel: unit.label,
  };
}
