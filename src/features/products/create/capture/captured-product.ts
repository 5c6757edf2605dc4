import { parsePackaging } from '@/lib/intake/packaging';
import type { BulkProductRow } from '@/lib/intake/row';

// What the photos of a product say, for the form of a new one.

interface AboutTexts {
  name: string;
  barcode: string;
  description: string;
}

/** What was typed wins. */
export function captureAboutPrefill(row: BulkProductRow, typed: AboutTexts): AboutTexts {
  const first = (text: string, read: string | null | undefined) => (text.trim() ? text : (read ?? ''));
  return {
    name: first(typed.name, row.name),
    barcode: first(typed.barcode, row.barcode),
    description: first(typed.description, row.extraction?.description),
  };
}

/** The packs that were read, if they hold the unit that the product is counted in. */
export function capturedPackaging(
  { packaging, extraction }: BulkProductRow,
  baseUnitName: string,
): { name: string; factor: number }[] | null {
  if (!packaging?.text.trim() || extraction?.state !== 'completed') return null;
  const { levels, error, needsChoice } = parsePackaging(packaging);
  if (error || needsChoice || levels.length < 2) return null;
  const keyOf = (name = '') => name.trim().toLowerCase();
  if (keyOf(levels.at(-1)?.name) !== keyOf(baseUnitName)) return null;
  return levels.map(({ name, factor }) => ({ name, factor }));
}
