import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useIsInFront } from '@/components/data/in-front';
import type { ProductContext } from '@/lib/catalog/product-context';
import { canChangeProducts, mapDetailPermissions } from '@/lib/catalog/product-permissions';
import type { ProductWorkspaceData, UnitRules } from '@/lib/catalog/workspace/data';
import { messageOr } from '@/lib/values/error-message';
import { createProductWorkspaceAdapter } from '@/services/catalog/workspace';
import {
  invalidateOverviewCache,
  invalidateOverviewCacheForEvent,
  type OverviewVersion,
  overviewCacheKey,
  readOverviewCache,
  writeOverviewCache,
} from '@/services/catalog/workspace/overview-cache';
import { loadUnitRules } from '@/services/catalog/workspace/unit-switches';
import { localDataEvents } from '@/stores/local-data-events';

interface Overview {
  model: ProductWorkspaceData | null;
  rules: UnitRules | null;
  loading: boolean;
  error: string | null;
}

/** One product with its catalog's unit rules, from the cache where it can be, and kept current without a spinner. */
export function useProductOverview(
  context: ProductContext,
  productId: string,
  version: OverviewVersion,
  refreshKey?: unknown,
): Overview & Record<'reload' | 'refresh', () => Promise<void>> {
  const key = overviewCacheKey(context, productId);
  const isInFront = useIsInFront();
  const editsAtOutlet = canChangeProducts(usePermission().can);
  const [shown, setShown] = useState<Overview>(() => {
    const cached = readOverviewCache(key, version);
    return { model: null, rules: null, ...cached, loading: !cached, error: null };
  });
  const latestRequest = useRef(0);
  const seen = useRef({ refreshKey, wasBehind: false });

  const needsRules = ({ permissions }: ProductWorkspaceData) =>
    context.kind === 'store' ? editsAtOutlet : mapDetailPermissions(permissions).canUpdateProduct;

  async function loadAnew({ silent, keepsLast = false }: { silent: boolean; keepsLast?: boolean }): Promise<void> {
    latestRequest.current += 1;
    const request = latestRequest.current;
    const show = (news: Partial<Overview>) => {
      if (request === latestRequest.current) setShown((last) => ({ ...last, ...news }));
    };
    if (!keepsLast) invalidateOverviewCache(key);
    if (!silent) show({ loading: true });
    const model = await createProductWorkspaceAdapter(context)
      .load(productId)
      .catch((error) =>
        show({ loading: false, ...(!silent && { error: messageOr(error, 'Could not load this product.') }) }),
      );
    if (!model) return;
    // The prices are here; they don't wait for a server that may never send the rules.
    show({ model, error: null });
    const rules = needsRules(model) ? await loadUnitRules(context, model) : null;
    if (request === latestRequest.current) writeOverviewCache(key, version, { model, rules });
    show({ rules, loading: false });
  }

  const open = useEffectEvent(() => {
    const isForced = seen.current.refreshKey !== refreshKey;
    const { wasBehind } = seen.current;
    seen.current = { refreshKey, wasBehind: false };
    const cached = isForced || wasBehind ? null : readOverviewCache(key, version);
    if (cached) setShown({ ...cached, loading: false, error: null });
    // A catalog's packs change without a new version of the product, and where no outlet is open no sync tells of it.
    if (cached && context.kind === 'catalog') void loadAnew({ silent: true, keepsLast: true });
    else if (!cached || (!cached.rules && needsRules(cached.model))) void loadAnew({ silent: wasBehind });
  });
  const readAgain = useEffectEvent(() => void loadAnew({ silent: true }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them asks for another look
  useEffect(() => {
    if (!isInFront) {
      seen.current.wasBehind = true;
      return;
    }
    open();
    const stopListening = localDataEvents.subscribe((event) => {
      if (invalidateOverviewCacheForEvent(event)) readAgain();
    });
    return () => {
      latestRequest.current += 1;
      stopListening();
    };
  }, [key, version, refreshKey, editsAtOutlet, isInFront]);

  return { ...shown, reload: () => loadAnew({ silent: false }), refresh: () => loadAnew({ silent: true }) };
}
