import { emptyQtyByUom, type QtyByUom, type StockloomProduct, type StockloomUom } from '@/lib/stock/workspace';
import type { QtyInputProps } from './QtyInput';

export interface PackEntryProps {
  product: StockloomProduct;
  qtyByUom: QtyByUom;
  /** Gets every unit of the product, and which one was typed. */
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
    onChange: (qty) => onChange({ ...emptyQtyByUom(product), ...qtyByUom, [unit.id]: qty }, unit.id),
    accessibilityLabel: `${accessibilityPrefix} ${product.name} ${unit.label}`,
    allowFraction: unit.isFractional,
    unitLabel: unit.label,
  };
}
