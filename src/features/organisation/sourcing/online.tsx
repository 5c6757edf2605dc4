/*
 * Keeps the desk's pages behind a connection check. The hook starts from the cached status, then
 * takes the answer of a fresh check and the later status changes, and the gate shows a spinner or
 * an offline notice until it says online. Going offline unmounts the page and its local state, but
 * the cart lives in the provider above and stays.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Hint, Label } from '@/components/kit/Words';
import { getCachedNetworkStatus, isOnline, subscribeToNetworkStatus } from '@/lib/network';
import { useThemeColor } from '@/theme/theme-store';

export function useSourcingOnline(): { online: boolean; checking: boolean } {
  const [state, setState] = useState(() => {
    const online = getCachedNetworkStatus().isOnline;
    // A cached "offline" is not taken as final: it shows the spinner until the first answer. A
    // cached "online" shows the page at once.
    return { online, checking: !online };
  });
  useEffect(() => {
    // Unsubscribing does not cancel the pending check, so this flag stops its late answer from
    // setting state after unmount.
    let isCurrent = true;
    const settle = (online: boolean) => {
      if (isCurrent) setState({ online, checking: false });
    };
    // A check that fails counts as offline; otherwise the spinner could stay for good.
    void isOnline().then(settle, () => settle(false));
    const stop = subscribeToNetworkStatus((status) => settle(status.isOnline));
    return () => {
      isCurrent = false;
      stop();
    };
  }, []);
  return state;
}

export function SourcingOfflineGate({ checking }: { checking: boolean }) {
  const colors = useThemeColor();
  return (
    <View style={styles.middle}>
      {checking ? (
        <>
          <ActivityIndicator color={colors.primary} aria-hidden />
          <Hint>Checking connection…</Hint>
        </>
      ) : (
        <>
          <Icon name="cloud-offline-outline" size={40} color={colors.neutral} />
          <Label style={styles.text}>Sourcing needs the internet</Label>
          <Hint style={styles.text}>
            This is an online-only desk — browse, compare, and order against live B2B sellers. Nothing here is synced
            for offline use.
          </Hint>
        </>
      )}
    </View>
  );
}

/** Each page of the desk stands behind the gate. */
export function WhenOnline({ children }: { children: ReactNode }) {
  const { online, checking } = useSourcingOnline();
  return online ? children : <SourcingOfflineGate checking={checking} />;
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  text: { textAlign: 'center', maxWidth: 360 },
});
