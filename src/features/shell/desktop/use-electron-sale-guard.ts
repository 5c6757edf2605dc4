import { useEffect } from 'react';
import { setPendingSaleGuard } from '@/platform/app/electron-lifecycle';
import { isElectron } from '@/platform/app/runtime';
import { hasOpenSale, subscribeToTill } from '@/stores/till';

export { isPendingSaleGuardActive } from '@/platform/app/electron-lifecycle';

/** Keeps the desktop shell from closing, and from updating itself, over an open sale. */
export function useElectronSaleGuard(): void {
  useEffect(() => {
    if (!isElectron()) return;
    const follow = () => setPendingSaleGuard(hasOpenSale());
    follow();
    return subscribeToTill(follow);
  }, []);
}
