/*
 * Draws the heading above a group of debtors, with its title and number of customers on one side
 * and its total due on the other. The due total comes ready-made in the group, while the number of
 * customers is the length of its list.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Note } from '@/components/payments/Note';
import { formatCurrency } from '@/lib/money';
import {
  customerCountText,
  type OutstandingGroup,
  unclearedChequesDisplayLine,
} from '@/lib/receivables/follow-up/outstanding';
import { useThemeColor } from '@/theme/theme-store';

export function OutstandingGroupHeader({
  group,
  currencyCode,
}: {
  group: OutstandingGroup;
  currencyCode?: string | null;
}) {
  const colors = useThemeColor();
  // Only the group with the id `with_cheques` gets a second figure, for the cheques that haven't
  // cleared.
  return (
    <View style={[styles.header, { backgroundColor: colors.surfaceMuted }]}>
      <View style={styles.titles}>
        <AppText role="heading" aria-level={2} variant="sm" weight="bold" style={{ color: colors.neutralStrong }}>
          {group.title}
        </AppText>
        <Note>{customerCountText(group.customers.length)}</Note>
      </View>
      <View style={styles.figures}>
        <AppText variant="sm" weight="bold" style={{ color: colors.warningStrong }}>
          Due {formatCurrency(group.dueCents, currencyCode)}
        </AppText>
        {group.id === 'with_cheques' ? (
          <Note>{unclearedChequesDisplayLine(group.unclearedChequeCount, group.unclearedCents, currencyCode)}</Note>
        ) : null}
      </View>
    </View>
  );
}

/**
 * Both halves grow, so when they don't fit on one row the figures wrap below the titles and still
 * end at the right edge.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12, paddingHorizontal: 16, paddingVertical: 8 },
  titles: { flexGrow: 1 },
  figures: { flexGrow: 1, alignItems: 'flex-end' },
});
