import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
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
  fetching: boolean;
  error: string;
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

const NO_CACHE = { catalogs: [], selectedId: null };

/** Which catalog of the organisation the products go into. */
export function useTargetCatalog(merchantId: string, userId: string | null): TargetCatalog {
  const { catalogId: named } = useLocalSearchParams<{ catalogId?: string }>();
  const [catalogs, setCatalogs] = useState<readonly IntakeCatalog[]>([]);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [productCounts, setProductCounts] = useState<ProductCounts>({});
  const [fetching, setFetching] = useState(true);
  const [error, setError] = useState('');
  const [showCreate, setShowCreate] = useState(false);
  const [createName, setCreateName] = useState('');
  const [creating, setCreating] = useState(false);

  useEffect(() => {
    if (!userId) return;
    let isCurrent = true;
    const apply = (list: readonly IntakeCatalog[], preferred: string | null) => {
      const listed = (id: string | null | undefined) => list.find((catalog) => catalog.id === id)?.id;
      const first = list.find(({ is_default }) => is_default) ?? list[0];
      setCatalogs(list);
      setSelectedId((chosen) => chosen ?? listed(named) ?? listed(preferred) ?? first?.id ?? null);
      setShowCreate(list.length === 0);
    };

    async function load(user: string): Promise<void> {
      const cached = await readIntakeCatalogs(user, merchantId).catch(() => NO_CACHE);
      if (!isCurrent) return;
      if (cached.catalogs.length) {
        apply(cached.catalogs, cached.selectedId);
        setFetching(false);
      }
      const online = await isOnline();
      if (!isCurrent) return;
      if (!online) {
        if (!cached.catalogs.length) setError(OFFLINE);
        return;
      }
      const list = await listMerchantCatalogs(merchantId);
      if (!isCurrent) return;
      apply(list, cached.selectedId);
      setFetching(false);
      await cacheIntakeCatalogs(user, merchantId, list);
      const details = await Promise.allSettled(list.map(({ id }) => getCatalogDetail(merchantId, id)));
      if (!isCurrent) return;
      const counts = list.map(({ id }, at) => {
        const detail = details[at];
        return [id, detail?.status === 'fulfilled' ? (detail.value.counts?.products ?? 0) : null];
      });
      setProductCounts(Object.fromEntries(counts));
    }

    load(userId)
      .catch((failure) => isCurrent && setError(messageOr(failure, NOT_REFRESHED)))
      .finally(() => isCurrent && setFetching(false));
    return () => {
      isCurrent = false;
    };
  }, [merchantId, userId, named]);

  const remember = (catalogId: string) => {
    if (userId) rememberIntakeCatalog(userId, merchantId, catalogId).catch(() => {});
  };

  return {
    catalogs,
    selectedId,
    productCounts,
    fetching,
    error,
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
        const list = [...catalogs.filter(({ id }) => id !== made.id), made];
        setCatalogs(list);
        setSelectedId(made.id);
        setCreateName('');
        setShowCreate(false);
        remember(made.id);
        if (userId) cacheIntakeCatalogs(userId, merchantId, list).catch(() => {});
      } catch (failure) {
        setError(messageOr(failure, 'Could not create catalog.'));
      } finally {
        setCreating(false);
      }
    },
  };
}
