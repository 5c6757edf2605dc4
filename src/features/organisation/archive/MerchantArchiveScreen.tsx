import { useRouter } from 'expo-router';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import {
  filterMerchantNavItemsByPermission,
  MERCHANT_NAV_LEGACY_ITEMS,
  type MerchantNavItem,
  REPORTS_NAV_LEGACY_ITEMS,
  TILL_NAV_FULFILMENT_LEGACY_ITEMS,
  TILL_NAV_LEGACY_ITEMS,
} from '@/components/organisation/navigation/places';
import { VanOrIonicon } from '@/components/organisation/navigation/VanOrIonicon';
import { useMerchantPageHeader } from '@/components/organisation/shell/context';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const HEADER = {
  eyebrow: 'Archive',
  title: 'Legacy screens',
  subtitle:
    'Superseded till inventory, till fulfilment comparison screens, and Control Centre split views. They remain available for comparison and deep links.',
};

/** What newer screens took the place of. */
export function MerchantArchiveScreen() {
  const insets = useSafeAreaInsets();
  const { can } = usePermission();
  const screenExists = useScreenExists();
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  useMerchantPageHeader(HEADER);
  const groups: [title: string, items: readonly MerchantNavItem[]][] = [
    ['Till inventory', TILL_NAV_LEGACY_ITEMS],
    ['Till fulfilment', TILL_NAV_FULFILMENT_LEGACY_ITEMS],
    ['Reports', filterMerchantNavItemsByPermission(REPORTS_NAV_LEGACY_ITEMS, can)],
    ['Control Centre', MERCHANT_NAV_LEGACY_ITEMS],
  ];
  const isThere = ({ href, needsOutlet }: MerchantNavItem) => screenExists(href) && (hasOutlet || !needsOutlet);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.page, { paddingBottom: bottomSafePadding(insets.bottom, 24) }]}
    >
      {groups.map(([title, items]) => (
        <Group key={title} title={title} items={items.filter(isThere)} />
      ))}
    </ScrollView>
  );
}

function Group({ title, items }: { title: string; items: readonly MerchantNavItem[] }) {
  const colors = useThemeColor();
  const router = useRouter();
  if (items.length === 0) return null;
  return (
    <View style={styles.group}>
      <Text role="heading" aria-level={2} style={[styles.title, { color: colors.neutral }]}>
        {title}
      </Text>
      <Card padded={false} style={styles.card}>
        {items.map(({ key, label, description, icon, href }) => (
          <Pressable
            key={key}
            role="link"
            accessibilityLabel={label}
            onPress={() => router.push(href)}
            style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
          >
            <VanOrIonicon chromeKey={key} name={icon} size={20} color={colors.neutral} />
            <View style={styles.texts}>
              <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text>
              <Text style={[styles.description, { color: colors.neutral }]}>{description}</Text>
            </View>
            <Icon name="chevron-forward" size={16} color={colors.neutralSubtle} />
          </Pressable>
        ))}
      </Card>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 720, alignSelf: 'center', gap: 24, paddingHorizontal: 16, paddingTop: 8 },
  group: { gap: 8 },
  title: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  card: { overflow: 'hidden' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    paddingVertical: 10,
    outlineOffset: -3,
  },
  texts: { flex: 1 },
  label: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  description: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});
