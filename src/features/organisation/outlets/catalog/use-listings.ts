/*
 * Reads the outlet's products page by page and writes listing changes. When the form's chosen
 * catalog counts as a preview, rows come from that catalog without listings; otherwise they are
 * the outlet's own listings, which can be changed. A key built from catalog, filter and refresh
 * count decides when to read again and marks which question a page answers. Writes run one at a
 * time through a shared wrapper, then patch the loaded rows in place; a failed or stopped write
 * triggers a fresh read instead.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useServerData } from '@/components/data';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { isAbortError } from '@/lib/async/abort';
import { catalogPreviewRowMeta, formatCatalogPreviewPrice, isCatalogPreview } from '@/lib/organisation/catalog-preview';
import { messageOr } from '@/lib/values/error-message';
import {
  fetchOutletCatalogListings,
  getMerchantShelfLabels,
  listCatalogDetailProducts,
  type MerchantShelfLabel,
  type OutletCatalogListing,
  patchOutletCatalogListings,
} from '@/services/catalog/business-api-service';
import { changeAllListings, LISTING_PAGE_SIZE } from '@/services/organisation/outlets';
import type { OutletEditor } from '../editor';

const TYPING_PAUSE_MS = 300;

/** A product of the catalog that the outlet has, or of one that it would have after saving. */
export interface ListingRow {
  id: string;
  name: string;
  meta: string;
  /** Without it the row is a preview. */
  listing?: OutletCatalogListing;
}

interface Page {
  /** What it was read for. */
  key: string;
  rows: ListingRow[];
  /**
   * How many products match on the server, not how many are loaded; loadMore compares the two.
   */
  total: number;
  failure?: string;
}

interface ListedOutlet {
  merchantId: string;
  storeId: string;
  /** Null until the outlet is read. */
  editor: OutletEditor | null;
}

/** The products on the Catalog tab. Unlike the form, each change of theirs is written at once. */
export function useListings({ merchantId, storeId, editor }: ListedOutlet, isShown: boolean) {
  const [search, setSearch] = useState('');
  const [categoryId, setCategoryId] = useState<string | null>(null);
  const [page, setPage] = useState<Page | null>(null);
  // Set only while setAllListed runs.
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null);
  const [busy, setBusy] = useState(false);
  // Part of the key, so raising it forces a new read even though catalog and filter are unchanged.
  const [refreshes, setRefreshes] = useState(0);
  // Belongs to the latest bulk change. It stays here after that ends, when aborting it no longer
  // has an effect.
  const stop = useRef<AbortController | null>(null);

  const chosenId = editor?.form.catalogId ?? '';
  const savedId = editor?.saved.form.catalogId ?? '';
  const currencyCode = editor?.form.currencyCode;
  const isPreview = isCatalogPreview(chosenId, savedId);
  const catalogId = isPreview ? chosenId : savedId;
  // A chosen category is ignored during a preview, whose read takes only the search text.
  const filter = { search: search.trim(), shelf_label_id: isPreview ? null : categoryId };
  const key = JSON.stringify([catalogId, isPreview, filter, refreshes]);

  const read = async (offset: number): Promise<{ rows: ListingRow[]; total: number }> => {
    const span = { limit: LISTING_PAGE_SIZE, offset };
    const priceOf = (cents: unknown) => formatCatalogPreviewPrice(cents, currencyCode);
    if (isPreview) {
      const found = await listCatalogDetailProducts(merchantId, catalogId, { search: filter.search, ...span });
      const rows = found.products.map(({ id, name, sku, price_cents }) => ({
        id,
        name,
        meta: [priceOf(price_cents), sku].filter(Boolean).join(' · '),
      }));
      return { rows, total: found.total };
    }
    const found = await fetchOutletCatalogListings(merchantId, storeId, { ...filter, ...span });
    const rows = found.products.map((listing) => ({
      id: listing.product_id,
      name: listing.name,
      meta: catalogPreviewRowMeta(listing.shelf_label_name, priceOf(listing.price_cents)),
      listing,
    }));
    return { rows, total: found.total };
  };

  // As an effect event it uses the latest render's filter and key without being a dependency. The
  // isCurrent check discards answers, failures included, that a newer key has overtaken.
  const load = useEffectEvent(async (isCurrent: () => boolean) => {
    try {
      const found = await read(0);
      if (isCurrent()) setPage({ key, ...found });
    } catch (error) {
      const failure = messageOr(error, 'Could not load the products.');
      if (isCurrent()) setPage({ key, rows: [], total: 0, failure });
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is all that the list depends on
  useEffect(() => {
    if (!isShown || !catalogId) return;
    let isCurrent = true;
    // The first read starts without a pause. Later ones wait 300 ms and a new key cancels the
    // timer, so typing "tea" quickly makes three keys but one read.
    const timer = setTimeout(() => void load(() => isCurrent), page ? TYPING_PAUSE_MS : 0);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isShown, key]);

  const categoryReading = useServerData(isShown ? `outlet-categories:${merchantId}:${storeId}` : null, async () => {
    // Labels arrive for the whole merchant and are narrowed to this outlet here.
    const { shelf_labels } = await getMerchantShelfLabels(merchantId);
    return shelf_labels.filter(({ store_id }) => store_id === storeId);
  });
  const categories: readonly MerchantShelfLabel[] = categoryReading.data ?? [];

  // Whoever leaves the page has nobody to tell how far it got.
  useEffect(() => () => stop.current?.abort(), []);

  // Changes one loaded row without a new read. The meta text is rebuilt as well, because it
  // contains the category's name.
  const patchRow = (productId: string, changes: Partial<OutletCatalogListing>) =>
    setPage(
      (shown) =>
        shown && {
          ...shown,
          rows: shown.rows.map((row) => {
            if (row.id !== productId || !row.listing) return row;
            const listing = { ...row.listing, ...changes };
            const price = formatCatalogPreviewPrice(listing.price_cents, currencyCode);
            return { ...row, listing, meta: catalogPreviewRowMeta(listing.shelf_label_name, price) };
          }),
        },
    );
  const refresh = () => {
    setRefreshes((count) => count + 1);
    categoryReading.retry();
  };

  // A call made while another write is running is dropped, not queued. Stopping a bulk change
  // shows no error, but still refreshes, as part of it may already be saved.
  async function working(failure: string, work: () => Promise<void>): Promise<void> {
    if (busy) return;
    setBusy(true);
    try {
      await work();
    } catch (error) {
      if (!isAbortError(error)) showErrorToast(messageOr(error, failure));
      // Some of it may hold.
      refresh();
    }
    setBusy(false);
  }

  return {
    search,
    setSearch,
    categoryId,
    setCategoryId,
    categories,
    categoryReading,
    isPreview,
    hasCatalog: Boolean(catalogId),
    page,
    isLoading: Boolean(catalogId) && page?.key !== key,
    busy,
    progress,
    refreshes,
    refresh,
    stop: () => stop.current?.abort(),

    async loadMore() {
      // Does nothing when the page answers an older key, failed to load or is complete. With 40 of
      // 95 rows loaded, the next read starts at offset 40.
      if (!page || page.key !== key || page.failure || page.rows.length >= page.total) return;
      const next = await read(page.rows.length).catch(() => null);
      if (next)
        setPage((shown) =>
          shown === page ? { ...page, rows: [...page.rows, ...next.rows], total: next.total } : shown,
        );
    },

    setListed: (productId: string, isListed: boolean) =>
      working('Could not save listings', async () => {
        await patchOutletCatalogListings(merchantId, storeId, { product_ids: [productId], is_listed: isListed });
        patchRow(productId, { is_listed: isListed });
      }),

    setAllListed: (isListed: boolean) =>
      working('Could not save listings', async () => {
        const ended = new AbortController();
        stop.current = ended;
        // The loaded total stands in until the first onProgress call brings its own figures.
        setProgress({ done: 0, total: page?.total ?? 0 });
        try {
          const ids = await changeAllListings({
            merchantId,
            storeId,
            filter,
            isListed,
            signal: ended.signal,
            onProgress: (done, total) => setProgress({ done, total }),
          });
          if (ids.length === 0) return;
          // The change covers the whole filter, so it can include products not loaded yet; only
          // loaded rows are patched.
          const changed = new Set(ids);
          setPage(
            (shown) =>
              shown && {
                ...shown,
                rows: shown.rows.map((row) =>
                  row.listing && changed.has(row.id)
                    ? { ...row, listing: { ...row.listing, is_listed: isListed } }
                    : row,
                ),
              },
          );
          showSuccessToast(isListed ? 'Products turned on for this outlet' : 'Products turned off');
        } finally {
          setProgress(null);
        }
      }),

    async moveTo(row: OutletCatalogListing, shelfId: string | null) {
      if (row.shelf_label_id === shelfId) return;
      await working('Could not update category', async () => {
        const { product_id } = row;
        await patchOutletCatalogListings(merchantId, storeId, {
          shelf_label_updates: [{ product_id, shelf_label_id: shelfId }],
        });
        // A null shelfId matches no category, so the name becomes null along with it.
        const name = categories.find(({ id }) => id === shelfId)?.name ?? null;
        patchRow(product_id, { shelf_label_id: shelfId, shelf_label_name: name });
        // Moving a product can alter the product counts that the labels carry.
        categoryReading.retry();
        showSuccessToast('Category updated');
      });
    },
  };
}

export type Listings = ReturnType<typeof useListings>;
