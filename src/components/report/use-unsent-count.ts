import { useOutboxData } from '@/components/data/use-outbox-data';
import { withLocalDb } from '@/db';
import { countUnsentRows } from '@/services/orders/report';

/** Read apart from a page's figures: most of what is sent changes none of them. */
export const useUnsentCount = (storeId: string | undefined): number | undefined =>
  useOutboxData(storeId || null, () => withLocalDb((db) => countUnsentRows(db, storeId ?? ''))).data;
