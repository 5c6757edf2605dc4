import { usePathname } from 'expo-router';
import type { ReactNode } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { isMidSale } from '@/stores/till';
import { BackOnlineLine } from './BackOnlineLine';
import { NewVersionLine } from './NewVersionLine';
import { SyncAnomalyBanner } from './SyncAnomalyBanner';
import { useQuietOffer } from './use-quiet-offer';
import { useHasWeakPasscode, WeakPasscodeNotice } from './WeakPasscodeNotice';

/** What a screen keeps free at its top when it doesn't reach the edge of the device. */
const TOP_BELOW_NOTICE = 8;

interface TopNoticesProps {
  offersOnline: boolean;
  /** Null while there is none. */
  takeUpdate: (() => void) | null;
  children: ReactNode;
}

/** Notices above the screens, one below the other. Only the topmost clears the status bar; the rest starts below it. */
export function TopNotices({ offersOnline, takeUpdate, children }: TopNoticesProps) {
  const insets = useSafeAreaInsets();
  const hasWeakPasscode = useHasWeakPasscode();
  const isWarned = useSyncAnomalyStore((state) => state.isResolutionSheetVisible);
  const hasAnomaly = useQuietOffer(isWarned, usePathname(), isMidSale);
  const hasWarning = hasWeakPasscode || hasAnomaly;
  const isBelowNotice = hasWarning || offersOnline || takeUpdate !== null;
  return (
    <>
      {hasWeakPasscode ? <WeakPasscodeNotice /> : null}
      {hasAnomaly ? <SyncAnomalyBanner isTopmost={!hasWeakPasscode} /> : null}
      {offersOnline ? <BackOnlineLine isTopmost={!hasWarning} /> : null}
      {takeUpdate ? <NewVersionLine isTopmost={!hasWarning && !offersOnline} onPress={takeUpdate} /> : null}
      <SafeAreaInsetsContext.Provider value={isBelowNotice ? { ...insets, top: TOP_BELOW_NOTICE } : insets}>
        {children}
      </SafeAreaInsetsContext.Provider>
    </>
  );
}
