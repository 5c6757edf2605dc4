// No caller yet.

import { numberOr } from '@/lib/values/server-row';

/** Three places at most, unless nothing would be left of it. */
export const formatQuantityNumber = (value: number): string =>
  Number.isFinite(value) ? String(Number(value.toFixed(3)) || value) : '0';

export function formatLineQuantityWithUnit(line: {
  quantity?: number | null;
  selectedQuantity?: number | null;
  selectedUomName?: string | null;
  selectedUomAbbreviation?: string | null;
}): string {
  const unit = (line.selectedUomAbbreviation || line.selectedUomName || '').trim();
  const selected = numberOr(line.selectedQuantity, 0);
  const quantity = formatQuantityNumber(unit && selected > 0 ? selected : numberOr(line.quantity, 0));
  return unit ? `${quantity} ${unit}` : quantity;
}
