import { useEffect, useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { salesRefusal } from '@/services/access/selling';
import { syncEvents } from '@/stores/sync-events';

const CHECK_EVERY_MS = 5000;

const keepLastAnswer = () => {};

/** Whether sales are blocked here: this device has been without the server for too long, or the person may not sell. */
export function useOfflineSalesLock() {
  const [block, setBlock] = useState<string | null>(null);

  useEffect(() => {
    const check = () => void salesRefusal().then(setBlock, keepLastAnswer);
    check();
    const timer = setInterval(check, CHECK_EVERY_MS);
    const stop = syncEvents.subscribe((isSyncing) => {
      if (!isSyncing) check();
    });
    return () => {
      clearInterval(timer);
      stop();
    };
  }, []);

  return {
    salesBlocked: block !== null,
    blockMessage: block ?? '',
    guardSell(): boolean {
      if (block !== null) showAlert('Read-only', block);
      return block === null;
    },
    refreshSalesLock: () => salesRefusal().then(setBlock, keepLastAnswer),
  };
}
