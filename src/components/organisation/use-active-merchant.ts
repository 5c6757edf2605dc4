import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { merchantIdentityLabel, pickListedMerchantForIdentity } from '@/lib/access/merchant-identity';
import { isOnline } from '@/lib/network';
import { persistActiveMerchantId } from '@/services/access/merchants/active-merchant';
import { readLocalMerchantIdentity } from '@/services/access/merchants/local-identity';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import { resolveActiveMerchantId } from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';

export interface ActiveMerchant {
  merchantId: string | null;
  /** Which organisation it is isn't known yet. */
  loading: boolean;
}

/**
 * The organisation that the screens of the Control Centre work on: the one named by the route, else the open outlet's,
 * else the one last seen on this device.
 */
export function useActiveMerchantId(override?: string | null): ActiveMerchant {
  const { merchantId: param } = useLocalSearchParams();
  const outletsMerchantId = useAuthStore(({ selectedStore }) => selectedStore?.merchant_id ?? null);
  const known = override || (typeof param === 'string' && param) || outletsMerchantId;
  const [found, setFound] = useState<ActiveMerchant>({ merchantId: null, loading: true });

  useEffect(() => {
    if (known) {
      persistActiveMerchantId(known).catch((error) => console.warn('[ActiveMerchant] Could not be kept', error));
      return;
    }
    let isCurrent = true;
    void resolveActiveMerchantId(useAuthStore.getState().authMode).then((merchantId) => {
      if (isCurrent) setFound({ merchantId, loading: false });
    });
    return () => {
      isCurrent = false;
      setFound({ merchantId: null, loading: true });
    };
  }, [known]);

  return known ? { merchantId: known, loading: false } : found;
}

/** The organisation's name; null while it has none that somebody gave it. */
export function useMerchantIdentity(merchantId: string | null): string | null {
  const [named, setNamed] = useState<{ merchantId: string; name: string | null } | null>(null);
  useEffect(() => {
    if (!merchantId) return;
    let isCurrent = true;
    const show = (merchant: Parameters<typeof merchantIdentityLabel>[0]) => {
      if (isCurrent) setNamed({ merchantId, name: merchantIdentityLabel(merchant) });
    };
    const read = async () => {
      show(await readLocalMerchantIdentity(merchantId).catch(() => null));
      if (!(await isOnline())) return;
      const listed = pickListedMerchantForIdentity(
        merchantId,
        await listMyMerchants({ suppressPermissionDenied: true }),
      );
      if (listed) show(listed);
    };
    read().catch(() => {
      // The name on this device stays.
    });
    return () => {
      isCurrent = false;
    };
  }, [merchantId]);
  return named && named.merchantId === merchantId ? named.name : null;
}
