/** How many outlets are named before the rest is only counted. */
export const ASSIGNED_STORES_PREVIEW_COUNT = 2;

/**
 * Anything that is not a string or is blank is dropped, and the rest is trimmed.
 */
const filled = (names: readonly unknown[]) =>
  names.flatMap((name) => (typeof name === 'string' && name.trim() ? [name.trim()] : []));

export const storeNamesFromRefs = (stores?: readonly { name?: string | null }[] | null): string[] =>
  filled((stores ?? []).map(({ name }) => name));

export interface AssignedStoresSummary {
  names: string[];
  expandable: boolean;
  previewNames: string[];
  hiddenCount: number;
}

export function summarizeAssignedStores(
  given: readonly string[],
  previewCount = ASSIGNED_STORES_PREVIEW_COUNT,
): AssignedStoresSummary {
  // Blanks go before the counting, so they never add to hiddenCount.
  const names = filled(given);
  // At least one name is shown even for a previewCount of zero or less. Three names with room for
  // two leave a hiddenCount of 1.
  const previewNames = names.slice(0, Math.max(1, previewCount));
  const hiddenCount = names.length - previewNames.length;
  return { names, expandable: hiddenCount > 0, previewNames, hiddenCount };
}
