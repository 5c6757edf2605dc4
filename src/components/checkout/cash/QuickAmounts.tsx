import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import type { QuickAmount } from '@/lib/checkout/cash-tender';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface QuickAmountsProps {
  amounts: readonly QuickAmount[];
  /** What stands in the amount field; null while it is empty. */
  chosenCents: number | null;
  disabled: boolean;
  formatMoney(cents: number): string;
  onPick(cents: number): void;
}

export function QuickAmounts({ amounts, chosenCents, disabled, formatMoney, onPick }: QuickAmountsProps) {
  const colors = useThemeColor();
  const tones = {
    exact: colors.primary,
    note: colors.primary,
    clear_debt: colors.warningStrong,
    use_credit: colors.success,
  };
  return (
    <View
      role="radiogroup"
      aria-label="Quick amounts"
      style={[styles.list, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}
    >
      {amounts.map(({ kind, amountCents, label, description }, index) => {
        const isChosen = chosenCents === amountCents;
        return (
          <Pressable
            key={amountCents}
            role="radio"
            accessibilityLabel={`${label} ${formatMoney(amountCents)}`}
            accessibilityState={{ checked: isChosen }}
            disabled={disabled}
            onPress={() => onPick(amountCents)}
            style={({ pressed, hovered }) => [
              styles.row,
              index > 0 && { borderTopWidth: 1, borderColor: colors.surfaceBorder },
              (pressed || hovered) && rowHighlight(colors),
              isChosen && { backgroundColor: colors.surfaceAccent },
            ]}
          >
            <Icon
              name={isChosen ? 'checkmark-circle' : 'ellipse-outline'}
              size={22}
              color={isChosen ? tones[kind] : colors.neutralSubtle}
            />
            <View style={styles.words}>
              <AppText weight="medium" style={{ color: kind === 'note' ? colors.neutral : colors.neutralStrong }}>
                {label}
              </AppText>
              {description ? <Hint>{description}</Hint> : null}
            </View>
            <AppText
              weight="semiBold"
              style={[styles.figure, { color: kind === 'clear_debt' ? tones[kind] : colors.neutralStrong }]}
            >
              {formatMoney(amountCents)}
            </AppText>
          </Pressable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { borderWidth: 1, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 8,
    outlineOffset: -3,
  },
  words: { flex: 1 },
  figure: { fontVariant: ['tabular-nums'] },
});
