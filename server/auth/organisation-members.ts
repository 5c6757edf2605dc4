import type { Row } from '../data/rows';
import type { Store } from '../data/store';

// People whom the organisation has hired itself. They may work at several of its outlets, or at none yet.

export const hiredBy = (store: Store, merchantId: string | undefined, userId: string): Row | undefined =>
  store
    .all('merchant_members')
    .find((row) => row.merchant_id === merchantId && row.user_id === userId && row.is_active && !row.deleted_at);

export const isHiredAdmin = (store: Store, merchantId: string, userId: string): boolean =>
  hiredBy(store, merchantId, userId)?.role_key === 'admin';
