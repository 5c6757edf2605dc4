/*
 * Shows one line that tells where this member's storefront sales are taken from, as read from
 * local data for the store and user. Without a user, an answer or a label there is no line.
 */
import { StyleSheet } from 'react-native';
import { Text } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { storefrontSellingFromLabel } from '@/lib/stock/sells-from';
import { getMemberSellsFrom } from '@/services/stock';
import { useThemeColor } from '@/theme/theme-store';

export function StorefrontSellingFromLine({ storeId, userId }: { storeId: string; userId: string | null }) {
  const colors = useThemeColor();
  // Both ids are in the key, since the answer belongs to one member of one store. A missing user
  // gives null as the key, and the fallback in the loader only satisfies the type.
  const member = useLocalData(userId && `${storeId}:${userId}`, ['store_members', 'inventory_locations'], () =>
    getMemberSellsFrom(storeId, userId ?? ''),
  );
  const label = member.status === 'ready' && member.data ? storefrontSellingFromLabel(member.data) : null;
  if (!label) return null;
  return (
    <Text numberOfLines={1} style={[styles.line, { color: colors.neutral }]}>
      {label}
    </Text>
  );
}

const styles = StyleSheet.create({
  line: { flexShrink: 0, paddingHorizontal: 16, paddingTop: 8, fontSize: 12, fontWeight: '400' },
});
