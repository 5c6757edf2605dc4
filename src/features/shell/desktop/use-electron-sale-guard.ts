import { useEffect } from 'react';
import { setPendingSaleGuard } from '@/platform/electron-lifecycle';
import { isElectron } from '@/platform/runtime';
import { hasOpenSale, subscribeToTill } from '@/stores/till';

export { isPendingSaleGuardActive } from '@/platform/electron-lifecycle';

/** Keeps the desktop shell from closing, and from updating itself, over an open sale. */
export function useElectronSaleGuard(): void {
  useEffect(() => {
    if (!isElectron()) return;
    const follow = () => setPendingSaleGuard(hasOpenSale());
    follow();
    return subscribeToTill(follow);
  }, []);
}
