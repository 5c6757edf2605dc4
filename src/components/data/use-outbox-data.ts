import { syncEvents } from '@/stores/sync-events';
import { useReading } from './use-reading';

/** As `useLocalData`, for what follows the outbox and the sync cycles. */
export const useOutboxData = <T>(key: string | null, read: () => Promise<T>) =>
  useReading(key, read, (changed) => syncEvents.subscribeHealth(() => changed()));
