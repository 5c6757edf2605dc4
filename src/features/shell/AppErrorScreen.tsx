import { type ErrorBoundaryProps, useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { captureObservabilityException } from '@/lib/diagnostics/error-reporting';
import { loggingService } from '@/lib/diagnostics/logger';
import { probeHealth } from '@/lib/network/probe';
import { isElectron } from '@/platform/app/runtime';
import { hideSplash } from '@/platform/app/splash';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const REGISTER = { routes: [{ name: '(tabs)', state: { routes: [{ name: 'store' }] } }] };

/** In place of everything when a screen fails to draw, or its code can't be fetched. */
export function AppErrorScreen({ error, retry }: ErrorBoundaryProps) {
  const colors = useThemeColor();
  useEffect(() => {
    hideSplash();
    captureObservabilityException(error);
    void loggingService.logError(error, 'Screen');
  }, [error]);
  const navigation = useNavigationContainerRef();
  const startAnew = async () => {
    const { location, caches } = globalThis;
    if (location?.reload) {
      // The desktop shell brings its own files.
      const isKept = isElectron() || (await caches?.match('/').catch(() => false));
      // A Wi-Fi whose internet is down still counts as online.
      if (isKept || (await probeHealth()).reachable) return location.reload();
      // The browser would have nothing to show in place of a till that still sells.
      // Where not even the first page could be drawn there is none.
      const name = navigation.getRootState()?.routes[0]?.name;
      if (name) navigation.resetRoot({ routes: [{ name, state: REGISTER }] });
    }
    await retry();
  };
  return (
    <View role="alert" style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
        This screen could not be opened
      </Text>
      <Text style={[styles.text, { color: colors.neutral }]}>
        Your sales are safe on this device. Start Vesk POS again to go on.
      </Text>
      <Button size="lg" title="Start again" onPress={() => void startAnew()} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24, gap: 16 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center', maxWidth: 420 },
});
