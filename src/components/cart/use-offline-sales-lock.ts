import { useEffect, useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { isOnline } from '@/lib/network';
import { getOfflineSalesBlockMessage, isOfflineSalesBlocked } from '@/services/access/offline-policy';
import { syncEvents } from '@/stores/sync-events';

const CHECK_EVERY_MS = 5000;

/** Why sales are blocked; null when they aren't. */
async function readBlock(): Promise<string | null> {
  const [isBlocked, online] = await Promise.all([isOfflineSalesBlocked(), isOnline()]);
  return isBlocked ? getOfflineSalesBlockMessage(online) : null;
}

const keepLastAnswer = () => {};

/** Whether this device has been without the server for too long to sell. */
export function useOfflineSalesLock() {
  const [block, setBlock] = useState<string | null>(null);

  useEffect(() => {
    const check = () => void readBlock().then(setBlock, keepLastAnswer);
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
    refreshSalesLock: () => readBlock().then(setBlock, keepLastAnswer),
  };
}
