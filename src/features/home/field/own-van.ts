import { useEffect, useState } from 'react';
import { useLocalData } from '@/components/data/use-local-data';
import { resolveAssignedFieldStockId } from '@/lib/field/field-selling';
import { fetchMyAgentBag, listLocalBagStock } from '@/services/stock/agent-bag-service';
import { getLocalAgentBagLocationId } from '@/services/stock/places';

export interface OwnVan {
  /** Null without one. */
  placeId: string | null;
  products: number;
  units: number;
}

type RemotePlace = string | null | undefined;

/** Undefined while the server hasn't said: then this device's own record counts. */
async function askForPlace(storeId: string): Promise<RemotePlace> {
  const answer = await fetchMyAgentBag(storeId, { suppressPermissionDenied: true }).catch(() => null);
  return answer ? (answer.bag?.id ?? null) : undefined;
}

async function readVan(storeId: string, userId: string, remoteBagId: RemotePlace): Promise<OwnVan> {
  const localBagId = await getLocalAgentBagLocationId(storeId, userId);
  const placeId = resolveAssignedFieldStockId({ remoteBagId, localBagId });
  const rows = placeId ? (await listLocalBagStock(storeId, userId)).filter((row) => row.quantity_base > 0) : [];
  return { placeId, products: rows.length, units: rows.reduce((sum, row) => sum + row.quantity_base, 0) };
}

/** What the rep carries, with the server's word on whether there is a van at all. */
export function useOwnVan(storeId: string, userId: string) {
  const [remote, setRemote] = useState<{ storeId: string; place: RemotePlace }>();
  useEffect(() => {
    let isStale = false;
    void askForPlace(storeId).then((place) => {
      if (!isStale) setRemote({ storeId, place });
    });
    return () => {
      isStale = true;
    };
  }, [storeId]);
  const place = remote?.storeId === storeId ? remote.place : undefined;
  return useLocalData(
    userId ? `own-van:${storeId}:${userId}:${place}` : null,
    ['inventory_locations', 'inventory_balances'],
    () => readVan(storeId, userId, place),
  );
}
