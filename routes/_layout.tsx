import '@/services/session';
import { Slot } from 'expo-router';
import { useEffect, useState } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { ActionSheetProvider } from '@/components/ActionSheet';
import { useAuthStore } from '@/stores/auth-store';
import { applyFontPreset } from '@/theme/font-presets';

export default function RootLayout() {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    applyFontPreset('inter')
      .catch((error: unknown) => console.warn('[RootLayout] Display font apply failed:', error))
      .finally(() => setIsReady(true));
    void useAuthStore.getState().checkAuth();
  }, []);
  if (!isReady) return null;
  return (
    <SafeAreaProvider>
      <ActionSheetProvider>
        <Slot />
      </ActionSheetProvider>
    </SafeAreaProvider>
  );
}
