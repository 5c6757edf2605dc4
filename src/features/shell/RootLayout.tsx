import '@/services/session';
import { usePathname } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { useEffect, useState } from 'react';
import { Platform, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { noteKey } from '@/components/base/last-press';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { noteFirstScreen } from '@/platform/app/first-screen';
import { hideSplash, holdSplash } from '@/platform/app/splash';
import { watchAllKeys } from '@/platform/screen/key-presses';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { ScanField } from '@/platform/screen/scan-field';
import { useAuthStore } from '@/stores/auth-store';
import { noteInput } from '@/stores/typed-work';
import { useThemeColor } from '@/theme/theme-store';
import { askBeforeUnload } from './navigation/ask-before-unload';
import { RoyalBlueCrossfadeScreen } from './overlays/RoyalBlueCrossfadeScreen';
import { RootLayoutNav } from './RootLayoutNav';
import { replacePlatformAlert } from './start-up/alert-replacement';
import { bootstrapEssentialAppPermissions } from './start-up/essential-permissions';
import { scheduleIntegrityScan, startApplication } from './start-up/start-application';
import { useFontsReady, useSessionSettled } from './start-up/use-app-ready';

/** The first screen shows before the first question comes. */
const ASK_PERMISSIONS_AFTER_MS = 400;

holdSplash();
replacePlatformAlert();

/** Around every screen of every target: starts the application, and covers it until the first screen stands. */
export function RootLayout() {
  const colors = useThemeColor();
  const fontsReady = useFontsReady();
  const isSessionSettled = useSessionSettled();
  const isReady = fontsReady && isSessionSettled;
  const isCovered = useStartCover(isReady);
  // Nothing stands at this address: it leads to where the person belongs.
  const isOnTheWay = usePathname() === '/';
  const keyboard = useKeyboardCover();

  useEffect(() => startApplication(), []);
  useEffect(() => watchAllKeys(noteInput), []);
  useEffect(() => watchAllKeys(noteKey), []);
  useEffect(() => askBeforeUnload(), []);
  useEffect(() => {
    if (!isReady) return;
    hideSplash();
    scheduleIntegrityScan();
  }, [isReady]);
  useEffect(() => {
    if (isReady && !isOnTheWay) noteFirstScreen();
  }, [isReady, isOnTheWay]);
  useEffect(() => {
    if (Platform.OS === 'web' || !fontsReady) return;
    const timer = setTimeout(bootstrapEssentialAppPermissions, ASK_PERMISSIONS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [fontsReady]);

  if (!fontsReady) return null;
  return (
    // Shrunk, it also tells the pages that the system's bar at their foot is gone.
    <SafeAreaProvider style={{ marginBottom: keyboard }}>
      <StatusBar style={colors.mode === 'dark' ? 'light' : 'dark'} />
      <View style={styles.fill} onStartShouldSetResponderCapture={notesInput}>
        <ScanField />
        <ActionSheetProvider>
          <RootLayoutNav />
          <RoyalBlueCrossfadeScreen
            isLoading={isCovered}
            onLoadingComplete={() => console.info('[App] Loading complete')}
          />
        </ActionSheetProvider>
      </View>
    </SafeAreaProvider>
  );
}

/** Notes a touch and leaves it to whom it was meant for. */
function notesInput(): false {
  noteInput();
  return false;
}

/** The router mounts this layout anew for an entry of the browser's history that it doesn't know. That is no start. */
let hasPageStarted = false;

/**
 * The cover comes back for a sign-out alone. The session is also unsettled while somebody signs in or the device is
 * checked, but those screens show their own progress, and a way out that the cover would hide.
 */
function useStartCover(isReady: boolean): boolean {
  const isSigningOut = useAuthStore((state) => state.isSigningOut);
  const [hasStarted, setHasStarted] = useState(() => hasPageStarted);
  if (isReady && !hasStarted) setHasStarted(true);
  useEffect(() => {
    if (hasStarted) hasPageStarted = true;
  }, [hasStarted]);
  return !isReady && (!hasStarted || isSigningOut);
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
