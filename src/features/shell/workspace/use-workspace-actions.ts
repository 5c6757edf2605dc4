/*
 * Ties the drawer's keys to what happens when they are chosen. The utility entries are built from
 * sync and update state, and a single select function serves both them and the update chip: a key
 * with an address navigates, any other key runs an entry from the action table. Entries whose
 * screen doesn't exist are filtered out before they are returned.
 */
import { useNavigationContainerRef, useRouter } from 'expo-router';
import { useState } from 'react';
import { signOutOfTill } from '@/components/account/ask-to-sign-out';
import { isInOpenStack } from '@/components/navigation/open-stack';
import { leavePage } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showErrorToast } from '@/components/overlays/toast';
import { showSyncAnswer } from '@/components/status/show-sync-answer';
import { useAppUpdateStatus } from '@/components/status/use-app-update-status';
import { messageOr } from '@/lib/values/error-message';
import { isElectron } from '@/platform/app/runtime';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { useThemeStore } from '@/theme/theme-store';
import type { AppUpdateChip } from './drawer/BrandBand';
import { isRetailDrawerCashUpSelectKey, resolveRetailDrawerHref } from './drawer/drawer-sections';
import { buildWorkspaceUtilityOptions } from './drawer/utility-options';

const SYNC_HREF = '/sync';

/** What the drawer offers, and what each choice does. */
export function useWorkspaceActions(storeId: string) {
  const screenExists = useScreenExists();
  const router = useRouter();
  const navigation = useNavigationContainerRef();
  const { isSyncing, hasPendingPull, lastSyncAt } = useSyncAttentionStore();
  // Covers the sync started from this drawer; isSyncing comes from the shared store.
  const [isManualSyncRunning, setIsManualSyncRunning] = useState(false);
  const { updateInfo, applyUpdate, ...update } = useAppUpdateStatus();

  // isVisible must come after the spread, or the plain value would win and the update would also
  // show outside Electron. The clock is read at render, so the sync's age moves on with the next
  // render and not by itself.
  const utilityOptions = buildWorkspaceUtilityOptions({
    isManualSyncRunning,
    isSyncing,
    hasPendingPull,
    lastSyncAt,
    update: { info: updateInfo, ...update, isVisible: update.isVisible && isElectron() },
    now: Date.now(),
  });

  // With a pull waiting, the sync screen is opened first, and the sync starts without waiting for
  // that.
  const sync = async () => {
    if (hasPendingPull) leavePage(() => router.navigate(SYNC_HREF));
    setIsManualSyncRunning(true);
    const answer = await syncNow();
    setIsManualSyncRunning(false);
    showSyncAnswer(answer);
  };

  // These read the stores at the moment of the press through getState, so this hook doesn't render
  // again when the theme or the lock changes.
  const actions: Record<string, () => unknown> = {
    'manual-sync': sync,
    'dark-mode': () => useThemeStore.getState().toggleTheme(),
    lock: () => useSessionLockStore.getState().lock(),
    'install-update': () =>
      applyUpdate().catch((error) => showErrorToast(messageOr(error, 'Could not start the update.'))),
    'sign-out': () => signOutOfTill(storeId),
  };
  // An address wins over an action with the same key, and a key known to neither does nothing.
  const select = (key: string) => {
    const href = resolveRetailDrawerHref(key);
    if (!href) actions[key]?.();
    else
      leavePage(() => {
        // A screen that is already open is returned to, so a second copy isn't stacked on top.
        // Otherwise cash-up keys carry the outlet's id along as a parameter, and other keys go by
        // address alone.
        if (isInOpenStack(navigation.getRootState(), href)) router.dismissTo(href);
        else router.navigate(isRetailDrawerCashUpSelectKey(key) ? { pathname: href, params: { storeId } } : href);
      });
  };
  // Entries without an address, such as the lock, are kept: there is no screen that could be
  // missing.
  const isOffered = ({ key }: { key: string }) => {
    const href = resolveRetailDrawerHref(key);
    return !href || screenExists(href);
  };
  // Without a visible update this is undefined, and so is the chip below. The chip's press goes
  // through select, so it takes the same path as the drawer's entry.
  const install = utilityOptions.find(({ key }) => key === 'install-update');
  const appUpdate: AppUpdateChip | undefined = install && {
    label: update.isReady ? 'Restart to update' : 'App update',
    detail: install.description,
    loading: update.isDownloading,
    ready: update.isReady,
    onPress: () => select(install.key),
  };
  return { utilityOptions: utilityOptions.filter(isOffered), appUpdate, select };
}
