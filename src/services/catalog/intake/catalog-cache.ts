/*
 * Keeps a user's catalog list and chosen catalog in the key-value store, under separate keys for
 * each user and merchant, so storing a new list leaves the choice alone.
 */
import { keyValueStore } from '@/platform/storage/key-value';

// The organisation's catalogs as last listed, so that products can be collected without a connection.

const listKey = (userId: string, merchantId: string) => `intake-catalogs:v1:${userId}:${merchantId}`;
const chosenKey = (userId: string, merchantId: string) => `intake-selected-catalog:v1:${userId}:${merchantId}`;

export interface IntakeCatalog {
  id: string;
  name: string;
  is_default: boolean;
  /** A list that was kept by an older build has none. */
  currency_code?: string | null;
  choosing_stores?: { id: string }[];
}

export async function readIntakeCatalogs(
  userId: string,
  merchantId: string,
): Promise<{ catalogs: IntakeCatalog[]; selectedId: string | null }> {
  // The two are read independently and never compared, so `selectedId` may name a catalog that the
  // list lacks.
  const [list, selectedId] = await Promise.all([
    keyValueStore.getItem(listKey(userId, merchantId)),
    keyValueStore.getItem(chosenKey(userId, merchantId)),
  ]);
  // A missing list, or JSON that isn't an array, gives no catalogs; text that can't be parsed
  // rejects the read. Entries aren't checked.
  const catalogs: unknown = JSON.parse(list ?? '[]');
  return { catalogs: Array.isArray(catalogs) ? catalogs : [], selectedId };
}

export const cacheIntakeCatalogs = (
  userId: string,
  merchantId: string,
  catalogs: readonly IntakeCatalog[],
): Promise<void> => keyValueStore.setItem(listKey(userId, merchantId), JSON.stringify(catalogs));

export const rememberIntakeCatalog = (userId: string, merchantId: string, catalogId: string): Promise<void> =>
  keyValueStore.setItem(chosenKey(userId, merchantId), catalogId);
