/*
 * Finds the category that a product name fits and fills in that category's details from the same
 * name. The name is first matched on the device against the taxonomy index; the server is asked
 * when that leaves doubt, and its answer counts only if it names a leaf of the same index. A
 * slower match for names being typed runs behind one shared timer and reports through a callback.
 * Server answers arrive as unknown and are checked field by field.
 */
import { createSingleTimer } from '@/lib/async/single-timer';
import {
  CERTAIN_MATCH,
  classifyProductNameLocally,
  matchOf,
  parseProductNameHints,
  type TaxonomyMatch,
} from '@/lib/catalog/taxonomy/matching';
import type { SpecField, SpecValues } from '@/lib/catalog/taxonomy/spec-form';
import { prefillSpecValues } from '@/lib/catalog/taxonomy/spec-prefill';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { fetchSubcategorySchema, getGlobalTaxonomyIndex } from '@/services/settings/platform-catalog';

export interface ClassificationSuggestion {
  productId: string;
  subcategoryId: string | null;
  /** From 0 to 1. */
  confidence: number;
  reason: string;
}

async function askForSuggestions(storeId: string, question: object): Promise<ClassificationSuggestion[]> {
  const answer = await apiClient.post<unknown>(
    `/stores/${encodeURIComponent(storeId)}/products/classification-suggestions`,
    question,
  );
  // An answer of another shape becomes an empty list, and entries that aren't objects are dropped,
  // so the mapping below can read fields freely.
  const sent = isRecord(answer) && Array.isArray(answer.suggestions) ? answer.suggestions.filter(isRecord) : [];
  // Gaps get neutral values: a missing confidence becomes 0, which classifyProductName treats as
  // no suggestion.
  return sent.map((suggestion) => ({
    productId: filledText(suggestion.product_id) ?? '',
    subcategoryId: filledText(suggestion.suggested_taxonomy_leaf_id ?? suggestion.suggested_subcategory_id),
    confidence: numberOr(suggestion.confidence, 0),
    reason: filledText(suggestion.reason) ?? '',
  }));
}

export const suggestClassifications = (storeId: string, productIds: readonly string[]) =>
  askForSuggestions(storeId, { product_ids: productIds });

/** The category that a name fits. The server is asked only where this device isn't sure. */
export async function classifyProductName(
  name: string,
  { storeId, allowApi = true }: { storeId?: string | null; allowApi?: boolean },
): Promise<TaxonomyMatch | null> {
  const index = await getGlobalTaxonomyIndex();
  if (!index) return null;
  const local = classifyProductNameLocally(index, name);
  const product_name = name.trim();
  // The local match, which may be null, stands when it is certain or when the server can't be
  // asked. The length is taken after trimming: ' ab ' counts as 2 characters and isn't sent.
  if ((local && local.confidence >= CERTAIN_MATCH) || !allowApi || !storeId || product_name.length < 3) return local;
  // A failed request counts as an empty list, so the caller gets the local match instead of an
  // error.
  const [first] = await askForSuggestions(storeId, { product_name }).catch(() => []);
  const leaf = first && first.confidence > 0 && index.leaves.find(({ id }) => id === first.subcategoryId);
  return leaf ? matchOf(leaf, first.confidence, 'api') : local;
}

const AI_DELAY_MS = 600;
/**
 * One timer for the whole module, so cancelAiTaxonomyFallback acts on it whichever caller armed
 * it.
 */
const aiTimer = createSingleTimer();

/** Asks for the server's slower, better match once typing has paused. Answers to earlier names can still arrive. */
export function scheduleAiTaxonomyFallback(
  storeId: string,
  name: string,
  onResult: (match: TaxonomyMatch | null) => void,
): void {
  // A failed request is turned into null before onResult, so the callback hears of failures in the
  // same way as of names without a match.
  aiTimer.arm(
    AI_DELAY_MS,
    () =>
      void askAi(storeId, name.trim())
        .catch(() => null)
        .then(onResult),
  );
}

/**
 * This ends the wait only. A request that was already sent still calls its onResult.
 */
export const cancelAiTaxonomyFallback = () => aiTimer.disarm();

async function askAi(storeId: string, product_name: string): Promise<TaxonomyMatch | null> {
  const answer = await apiClient.post<unknown>(`/stores/${encodeURIComponent(storeId)}/products/taxonomy-match`, {
    product_name,
  });
  const match = isRecord(answer) && isRecord(answer.match) ? answer.match : null;
  if (!match?.taxonomy_leaf_id) return null;
  // A leaf that the index doesn't hold gives null, since a match is built from the index entry and
  // not from the server's id.
  const leaf = (await getGlobalTaxonomyIndex())?.leaves.find(({ id }) => id === match.taxonomy_leaf_id);
  return leaf ? matchOf(leaf, numberOr(match.confidence, 0), 'ai') : null;
}

export interface SpecPrefill {
  specValues: SpecValues;
  schemaVersion: number;
  fields: SpecField[];
}

/** A category's details, with those filled in that the product's name tells. */
export async function buildSpecPrefillFromName(
  subcategoryId: string,
  name: string,
  existing: SpecValues = {},
): Promise<SpecPrefill> {
  const { fields, schema_version } = await fetchSubcategorySchema(subcategoryId);
  const specValues = prefillSpecValues(fields, parseProductNameHints(name), existing);
  // With || a version of 0 becomes 1 too, not just a missing one.
  return { specValues, schemaVersion: schema_version || 1, fields };
}
