/*
 * Keeps the list of an organisation's catalogs and the one selected for intake. An effect shows
 * the cached list first, then replaces it with the server's active catalogs, caches those and
 * reads each one's details for product counts and outlets. The selection is settled once from the
 * address, the remembered choice or a default, and later lists don't move it. Choosing or creating
 * a catalog sets the state at once and then writes the choice to the address and, for a known
 * user, to the cache.
 */
import { useLocalSearchParams, useNavigation } from 'expo-router';
import { useEffect, useReducer, useState } from 'react';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { createMerchantCatalog, getCatalogDetail, listMerchantCatalogs } from '@/services/catalog/business-api-service';
import {
  cacheIntakeCatalogs,
  type IntakeCatalog,
  readIntakeCatalogs,
  rememberIntakeCatalog,
} from '@/services/catalog/intake/catalog-cache';

/** By catalog; null where it couldn't be read. */
export type ProductCounts = Readonly<Record<string, number | null>>;

export interface TargetCatalog {
  catalogs: readonly IntakeCatalog[];
  selectedId: string | null;
  productCounts: ProductCounts;
  /** The outlets that sell from each catalog, once they are known. */
  sellers: Readonly<Record<string, readonly string[] | undefined>>;
  fetching: boolean;
  error: string;
  /** While the catalogs couldn't be read. */
  retry: (() => void) | null;
  showCreate: boolean;
  createName: string;
  creating: boolean;
  select(catalogId: string): void;
  setShowCreate(shown: boolean): void;
  setCreateName(name: string): void;
  create(): Promise<void>;
}

const OFFLINE = 'Connect once to select a catalog. Saved capture sessions remain on this device.';
const NOT_REFRESHED = 'Could not refresh catalogs. Your saved capture draft is still on this device.';

/**
 * Stands in when the cache can't be read, so that a storage failure counts as an empty cache and
 * the server is still asked.
 */
const NO_CACHE = { catalogs: [], selectedId: null };

/** Which catalog of the organisation the products go into. */
export function useTargetCatalog(merchantId: string, userId: string | null): TargetCatalog {
  const { catalogId: named } = useLocalSearchParams<{ catalogId?: string }>();
  const navigation = useNavigation<{ setParams(params: { catalogId: string }): void }>();
  const [catalogs, setCatalogs] = useState<readonly IntakeCatalog[]>([]);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [productCounts, setProductCounts] = useState<ProductCounts>({});
  const [sellers, setSellers] = useState<TargetCatalog['sellers']>({});
  // A changed count reruns the effect below; `again` is what callers get as `retry`.
  const [attempt, again] = useReducer((count: number) => count + 1, 0);
  // Kept apart from `error`, because a failed `create` sets an error too but must not offer to
  // read the list again.
  const [hasFailed, setHasFailed] = useState(false);
  const { isOnline: isBack } = useNetworkStatus();
  const [fetching, setFetching] = useState(true);
  const [error, setError] = useState('');
  const [showCreate, setShowCreate] = useState(false);
  const [createName, setCreateName] = useState('');
  const [creating, setCreating] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: read anew when asked, and once the line is back
  useEffect(() => {
    // On a first mount without a user nothing is read, and `fetching` keeps its starting value of
    // true until an id arrives.
    if (!userId) return;
    let isCurrent = true;
    const apply = (list: readonly IntakeCatalog[], preferred: string | null) => {
      // Gives undefined for an id that isn't in the list, so that the `??` chain below passes on
      // to the next candidate.
      const listed = (id: string | null | undefined) => list.find((catalog) => catalog.id === id)?.id;
      const first = list.find(({ is_default }) => is_default) ?? list[0];
      setCatalogs(list);
      // An earlier selection wins, then the address, the remembered id, the default and the first
      // in the list. With A and B cached and B remembered, B is chosen, and stays chosen when the
      // server's list comes with a new default.
      setSelectedId((chosen) => chosen ?? listed(named) ?? listed(preferred) ?? first?.id ?? null);
    };

    async function load(user: string): Promise<void> {
      setHasFailed(false);
      const cached = await readIntakeCatalogs(user, merchantId).catch(() => NO_CACHE);
      if (!isCurrent) return;
      // A catalog made since they were kept is the server's to list: until then another would be chosen.
      const kept = named && !cached.catalogs.some(({ id }) => id === named) ? [] : cached.catalogs;
      // Shown before the network is even checked, so a slow or missing connection doesn't hold up
      // the page.
      if (kept.length) {
        apply(kept, cached.selectedId);
        setFetching(false);
      }
      const online = await isOnline();
      if (!isCurrent) return;
      if (!online) {
        // Being offline is an error only when there is nothing to show; with a cached list the
        // load ends quietly.
        if (!kept.length) throw new Error(OFFLINE);
        return;
      }
      const list = (await listMerchantCatalogs(merchantId)).filter(({ is_active }) => is_active);
      if (!isCurrent) return;
      apply(list, cached.selectedId);
      setError('');
      setFetching(false);
      await cacheIntakeCatalogs(user, merchantId, list);
      // `allSettled` keeps the order of `list` and doesn't reject, so one unreadable catalog
      // leaves the others their counts.
      const details = await Promise.allSettled(list.map(({ id }) => getCatalogDetail(merchantId, id)));
      if (!isCurrent) return;
      // If the first of two catalogs has 12 products and the second fails to load, this gives 12
      // and null. Details that came without a count give 0.
      const counts = list.map(({ id }, at) => {
        const detail = details[at];
        return [id, detail?.status === 'fulfilled' ? (detail.value.counts?.products ?? 0) : null];
      });
      setProductCounts(Object.fromEntries(counts));
      // Failed details drop out here, so their catalogs have no entry in `sellers`, which means
      // unknown and not that no outlet sells from them.
      const found = details.flatMap((detail) => (detail.status === 'fulfilled' ? detail.value : []));
      setSellers(Object.fromEntries(found.map(({ id, outlets }) => [id, outlets.map((outlet) => outlet.id)])));
    }

    load(userId)
      .catch((failure) => {
        if (!isCurrent) return;
        setError(messageOr(failure, NOT_REFRESHED));
        setHasFailed(true);
      })
      .finally(() => isCurrent && setFetching(false));
    // A load can't be stopped midway, so each checks this flag after waiting and leaves the state
    // alone once a newer run or an unmount has replaced it.
    return () => {
      isCurrent = false;
    };
  }, [merchantId, userId, attempt, isBack]);

  const remember = (catalogId: string) => {
    // Loaded anew, the page would go by its address first. Another one may be in front once a new catalog is made.
    navigation.setParams({ catalogId });
    // The selection and the address are already set, so a failure to store it is ignored.
    if (userId) rememberIntakeCatalog(userId, merchantId, catalogId).catch(() => {});
  };

  return {
    catalogs,
    selectedId,
    productCounts,
    fetching,
    error,
    sellers,
    retry: hasFailed ? again : null,
    showCreate,
    createName,
    creating,
    setShowCreate,
    setCreateName,
    select(catalogId) {
      setSelectedId(catalogId);
      remember(catalogId);
    },
    async create() {
      const name = createName.trim();
      if (!name || creating) return;
      setCreating(true);
      setError('');
      try {
        const made = await createMerchantCatalog(merchantId, { name });
        // Leaves out an entry with the same id first, so the new catalog can't be listed twice.
        const list = [...catalogs.filter(({ id }) => id !== made.id), made];
        setCatalogs(list);
        setSelectedId(made.id);
        // An empty list says that no outlet sells from it yet, where a missing entry would say
        // that this isn't known.
        setSellers((known) => ({ ...known, [made.id]: [] }));
        setCreateName('');
        setShowCreate(false);
        remember(made.id);
        if (userId) cacheIntakeCatalogs(userId, merchantId, list).catch(() => {});
      } catch (failure) {
        // The typed name and the open form are left as they are, so the user can try again.
        setError(messageOr(failure, 'Could not create catalog.'));
      } finally {
        setCreating(false);
      }
    },
  };
}
