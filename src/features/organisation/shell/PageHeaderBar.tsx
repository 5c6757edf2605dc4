import { usePathname } from 'expo-router';
import { use } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton } from '@/components/navigation/BackButton';
import { FrameMenuButton, MenuPlacesContext } from '@/components/navigation/frame-menu';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { MerchantPageHeader } from '@/components/organisation/chrome/MerchantPageHeader';
import type { MerchantPageHeaderValue } from '@/components/organisation/shell/context';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { TOUCH_TARGET } from '@/theme/interaction';
import { topSafePadding } from '@/theme/safe-area';

/** The header that the page in front has declared. */
export function PageHeaderBar({ header, title }: { header: MerchantPageHeaderValue; title: string }) {
  const paddingTop = topSafePadding(useSafeAreaInsets().top, 12);
  const goBack = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  const isInMenu = use(MenuPlacesContext).has(normalizeNavPath(usePathname()));
  const { onBack = isInMenu ? null : goBack, ...words } = header;
  return (
    <View style={[styles.bar, { paddingTop }]}>
      {onBack ? <BackButton onPress={onBack} /> : null}
      <MerchantPageHeader title={title} {...words} style={styles.words} />
      <FrameMenuButton />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    paddingBottom: 8,
  },
  words: { flex: 1 },
});
