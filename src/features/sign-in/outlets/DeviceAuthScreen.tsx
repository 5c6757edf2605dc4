import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/AppSafeAreaView';
import { Icon } from '@/components/Icon';
import { Button } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { Text } from '@/components/Text';
import { BLOCKED_DEVICE_MESSAGE, deviceAuthRequiresWall } from '@/lib/device-access';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { navigateAfterStoreEntry } from '@/services/landing';
import { openOutlet } from '@/services/outlet-entry';
import { closeForbiddenOutlet } from '@/services/session';
import { useAuthStore } from '@/stores/auth-store';
import { FORM_SCREEN_DEFAULT_MAX_WIDTH } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/** An outlet's owner has blocked this device. Whoever stands here has nothing of the outlet open. */
export function DeviceAuthScreen() {
  const colors = useThemeColor();
  const router = useRouter();
  const { storeId } = useLocalSearchParams<{ storeId?: string }>();
  const isBlocked = useAuthStore((state) => deviceAuthRequiresWall(state.deviceAuthStatus));
  const chooseAnother = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);

  useEffect(() => {
    if (!storeId) return;
    // The sync engine leads here from the middle of the outlet.
    if (isBlocked) void closeForbiddenOutlet(storeId);
    else {
      enter(storeId, router).catch((error) => console.warn('[DeviceAuth] The outlet could not be entered', error));
    }
  }, [isBlocked, storeId, router]);

  if (!isBlocked) return null;
  return (
    <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.column}>
        <View style={[styles.tile, { backgroundColor: colors.dangerSurface }]}>
          <Icon name="lock-closed-outline" size={36} color={colors.danger} />
        </View>
        <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
          {BLOCKED_DEVICE_MESSAGE}
        </Text>
        <Button variant="ghost" title="Choose a different store" onPress={chooseAnother} />
      </View>
    </AppSafeAreaView>
  );
}

async function enter(storeId: string, router: Parameters<typeof navigateAfterStoreEntry>[1]): Promise<void> {
  if (useAuthStore.getState().selectedStore?.id !== storeId) {
    const opening = await openOutlet(storeId);
    if (opening.isBlocked) return;
  }
  await navigateAfterStoreEntry(storeId, router);
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: {
    flex: 1,
    width: '100%',
    maxWidth: FORM_SCREEN_DEFAULT_MAX_WIDTH,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
  },
  tile: { width: 80, height: 80, borderRadius: 24, alignItems: 'center', justifyContent: 'center', marginBottom: 8 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', textAlign: 'center' },
});
