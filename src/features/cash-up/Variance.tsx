/*
 * Puts a cash variance into words, an icon and a colour: zero matches, below zero is short, above
 * zero is over. The wording is a function of its own that is handed the money formatter, so it can
 * be used without rendering anything.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useThemeColor } from '@/theme/theme-store';
import type { TypeRole } from '@/theme/type-scale';

/**
 * The word carries the sign, so the amount is made positive first: -2100 becomes the money text
 * for 2100 followed by "short".
 */
export const varianceText = (cents: number, money: (cents: number) => string): string =>
  cents === 0 ? 'Matches' : `${money(Math.abs(cents))} ${cents < 0 ? 'short' : 'over'}`;

/** How a count stands against what was expected. */
export function Variance({ cents, variant = 'sm' }: { cents: number; variant?: TypeRole }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const isRight = cents === 0;
  return (
    <View style={styles.row}>
      <Icon
        name={isRight ? 'checkmark-circle' : 'alert-circle'}
        size={variant === 'sm' ? 16 : 20}
        color={isRight ? colors.success : colors.warningStrong}
      />
      <AppText
        variant={variant}
        weight="semiBold"
        style={[styles.digits, { color: isRight ? colors.neutralStrong : colors.warningStrong }]}
      >
        {varianceText(cents, money)}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  digits: { fontVariant: ['tabular-nums'] },
});
