/*
 * Shows a banner about one outlet that has no sales channel yet, with a button to set it and a
 * cross to dismiss the question. findOutletWithoutChannel picks the outlet from those passed in,
 * and the banner appears when it has found one. Offline nothing is searched or shown. A dismissal
 * is written to the device's key-value store under a key of that outlet.
 */
import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { StoreMembershipSummary } from '@/lib/landing/post-login';
import { keyValueStore } from '@/platform/storage/key-value';
import { touchSlop } from '@/theme/interaction';
import { KIT_RADIUS, resolveBannerColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { dismissalKey, findOutletWithoutChannel, type PromptTarget } from './channel-prompt';

/** Asks an owner what an outlet mainly sells. */
export function MerchantStoreChannelPrompt({ outlets }: { outlets: readonly StoreMembershipSummary[] }) {
  const theme = useThemeColor();
  const colors = resolveBannerColors('warning', theme);
  const router = useRouter();
  const { isOnline } = useNetworkStatus();
  const [target, setTarget] = useState<PromptTarget | null>(null);
  // Searches again when the connection returns or another `outlets` array comes in. The comparison
  // is by identity, so a new array with the same outlets also starts a new search.
  useEffect(() => {
    if (!isOnline) return;
    // Set to false by the cleanup, so that a slow answer about an earlier list can't replace the
    // result for the present one.
    let isCurrent = true;
    void findOutletWithoutChannel(outlets).then((found) => {
      if (isCurrent) setTarget(found);
    });
    return () => {
      isCurrent = false;
      // Takes the old question away at once, as its outlet may not be in the new list. The banner
      // stays hidden until the new search has found something.
      setTarget(null);
    };
  }, [isOnline, outlets]);
  if (!isOnline || !target) return null;

  const { storeId, storeName } = target;
  const dismiss = () => {
    // Hides the banner before the write, so the tap takes effect without waiting for storage. If
    // the write fails, the banner stays hidden for now, but no dismissal is kept for later visits.
    setTarget(null);
    keyValueStore.setItem(dismissalKey(storeId), '1').catch((error) => {
      console.warn('[MerchantStoreChannelPrompt] Failed to dismiss prompt', error);
    });
  };
  const ink = { color: colors.foreground };
  return (
    <View
      accessibilityRole="summary"
      style={[styles.banner, { backgroundColor: colors.background, borderColor: colors.border }]}
    >
      <Icon name="storefront-outline" size={20} color={colors.icon} />
      <View style={styles.texts}>
        <Text style={[styles.title, ink]}>{`What does ${storeName} mainly sell?`}</Text>
        <Text style={[styles.message, ink]}>
          Pick a store channel so we can suggest product types. You still choose the exact category for each product
          when you add it.
        </Text>
        <Button
          size="sm"
          variant="outline"
          title="Set channel"
          accessibilityLabel="Set store channel"
          onPress={() => router.push({ pathname: '/(auth)/store-category', params: { from: 'hub', storeId } })}
          style={styles.action}
        />
      </View>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss store channel reminder"
        hitSlop={touchSlop(20)}
        onPress={dismiss}
        style={styles.close}
      >
        <Icon name="close" size={20} color={colors.foreground} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: { flexDirection: 'row', gap: 12, padding: 14, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  texts: { flex: 1, gap: 4 },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  message: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  action: { alignSelf: 'flex-start', marginTop: 6 },
  close: { alignSelf: 'flex-start' },
});
