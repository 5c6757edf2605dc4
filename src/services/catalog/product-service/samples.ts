/*
 * Has the server create sample products for an outlet and passes its answer on. If the server
 * reports that it made none, a built-in list is shaped into product rows for the caller instead.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { SAMPLE_PRODUCTS } from '@/lib/catalog/sample-products';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';

export interface SeedResult {
  message?: string;
  count?: number;
  products: ServerRow[];
}

/** Asks the server to fill the outlet with samples. The built-in ones that stand in for none are written nowhere. */
export async function seedSampleProducts(storeId: string): Promise<SeedResult> {
  try {
    // Stops before any request goes out without a token. The throw lands in the catch below, so it
    // is logged as well.
    if (!(await secureStorage.getAuthToken())) throw new ApiError('Not authenticated');
    const answer = await apiClient.post<Partial<SeedResult> | undefined>(
      `/stores/${encodeURIComponent(storeId)}/seed-products`,
      {},
    );
    const { message, count, products } = answer ?? {};
    // Only an exact 0 brings the built-in list. An empty answer leaves count undefined and gives
    // no products.
    return count === 0 ? builtInSamples(storeId) : { message, count, products: products ?? [] };
  } catch (error) {
    console.error('[productService] Failed to seed sample products:', error);
    throw error;
  }
}

function builtInSamples(storeId: string): SeedResult {
  const now = nowIso();
  // All rows share one timestamp, so the index keeps the ids apart: at 1000 ms the first two are
  // prod-1000-1 and prod-1000-2.
  const products = SAMPLE_PRODUCTS.map((sample, index) => ({
    id: `prod-${Date.parse(now)}-${index + 1}`,
    store_id: storeId,
    ...sample,
    created_at: now,
    updated_at: now,
  }));
  return { message: 'Using fallback sample products', count: products.length, products };
}
