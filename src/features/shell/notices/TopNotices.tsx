import type { ReactNode } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackOnlineLine } from './BackOnlineLine';
import { useHasWeakPasscode, WeakPasscodeNotice } from './WeakPasscodeNotice';

/** What a screen keeps free at its top when it doesn't reach the edge of the device. */
const TOP_BELOW_NOTICE = 8;

/** Notices above the screens, one below the other. Only the topmost clears the status bar; the rest starts below it. */
export function TopNotices({ offersOnline, children }: { offersOnline: boolean; children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const hasWeakPasscode = useHasWeakPasscode();
  const isBelowNotice = hasWeakPasscode || offersOnline;
  return (
    <>
      {hasWeakPasscode ? <WeakPasscodeNotice /> : null}
      {offersOnline ? <BackOnlineLine isTopmost={!hasWeakPasscode} /> : null}
      <SafeAreaInsetsContext.Provider value={isBelowNotice ? { ...insets, top: TOP_BELOW_NOTICE } : insets}>
        {children}
      </SafeAreaInsetsContext.Provider>
    </>
  );
}
