/*
 * Fills a product's empty detail fields from its name. prefillSpecValues asks hintFor about each
 * field without a value, and the first rule that fits gives the text: size, then packaging, then
 * brand.
 */
import { capitalized, type ProductNameHints } from './matching';
import { type SpecField, type SpecValues, specFieldKind } from './spec-form';

const HOLDS_NO_WORDS = ['integer', 'decimal', 'boolean', 'date'];

/**
 * Gives the option in the field's own spelling, though letter case is ignored in comparing.
 */
const optionWith = ({ enum_options }: SpecField, word: string) =>
  enum_options?.find((option) => option.toLowerCase().includes(word.toLowerCase()));

function hintFor(field: SpecField, { sizeText, packagingHint, tokens }: ProductNameHints): string | undefined {
  const [key, label] = [field.key.toLowerCase(), field.label.toLowerCase()];
  const kind = specFieldKind(field);
  // A weight field that takes a number is passed over, as "5kg" is no number.
  if (HOLDS_NO_WORDS.includes(kind)) return undefined;
  if (sizeText && (/size|weight|volume/.test(key) || label.includes('size'))) return sizeText;
  if (packagingHint && (key.includes('pack') || label.includes('packaging'))) {
    const isChosen = kind === 'list' || kind === 'multiselect';
    return (isChosen ? optionWith(field, packagingHint) : undefined) ?? packagingHint;
  }
  // The first token of three or more characters passes for the brand: "Cooking oil 1 L" gives
  // "Cooking".
  const brand = tokens.find((word) => word.length > 2);
  if (brand && (key === 'brand' || label.includes('brand')))
    return kind === 'list' ? optionWith(field, brand) : capitalized(brand);
  return undefined;
}

/** Fills the details that the name tells. What has a value keeps it. */
export function prefillSpecValues(
  fields: readonly SpecField[],
  hints: ProductNameHints,
  existing: SpecValues,
): SpecValues {
  // A copy, so the caller's values stay as they are.
  const values = { ...existing };
  for (const field of fields) {
    if ((values[field.key] ?? '') !== '') continue;
    const hint = hintFor(field, hints);
    if (hint === undefined) continue;
    // A field of several choices holds a list.
    values[field.key] = specFieldKind(field) === 'multiselect' ? [hint] : hint;
  }
  return values;
}
