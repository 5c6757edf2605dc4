const GROUPED = /^[+-]?[1-9]\d{0,2}(,\d{3})+(?!\d|,)/;

/**
 * A typed quantity with its decimal point. A comma that stands before groups of three digits groups thousands, so "1,250"
 * is 1250; any other is what some keypads have in place of the point, so "2,5" is 2.5.
 */
export function plainQuantityText(typed: string): string {
  const text = typed.trim();
  return GROUPED.test(text) ? text.replaceAll(',', '') : text.replaceAll(',', '.');
}

/** The number that a quantity field says; null while it says none. */
export function typedQuantity(typed: string): number | null {
  const text = plainQuantityText(typed);
  const quantity = Number(text);
  return text !== '' && Number.isFinite(quantity) ? quantity : null;
}

export function positiveQuantity(typed: string): number | null {
  const quantity = typedQuantity(typed);
  return quantity !== null && quantity > 0 ? quantity : null;
}
