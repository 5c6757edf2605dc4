import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, KIT_RADIUS } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { FigureRow } from '@/components/payments/FigureRow';
import type { CashChangePreview } from '@/lib/checkout/cash-tender';
import { calculateChangeBreakdown } from '@/lib/checkout/change';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { useThemeColor } from '@/theme/theme-store';

interface ChangeFigureProps {
  preview: CashChangePreview;
  currency: string;
  /** The customer, if they take their change. */
  owesBesideChange: boolean;
}

interface ChangePanelProps extends ChangeFigureProps {
  /** Only a named customer can leave change on an account. */
  onKeepChange?(keep: boolean): void;
}

export function ChangeFigure({ preview, currency, owesBesideChange }: ChangeFigureProps) {
  const { change, changeToCredit, newCredit } = preview;
  const kept = owesBesideChange ? 'Stays on the account' : 'Store credit';
  return (
    <FigureRow
      isMain
      label={changeToCredit ? kept : 'Change'}
      figure={formatCheckoutMoney(changeToCredit ? newCredit : change, currency)}
    />
  );
}

export function ChangePanel({ onKeepChange, ...figure }: ChangePanelProps) {
  const colors = useThemeColor();
  const { preview, currency, owesBesideChange } = figure;
  const pieces = [...calculateChangeBreakdown(preview.change, currency)];
  return (
    <View aria-live="polite" style={[styles.panel, { backgroundColor: colors.successSurface }]}>
      <ChangeFigure {...figure} />
      {pieces.length > 0 ? (
        <View style={styles.pieces}>
          <AppText variant="sm" style={[styles.piecesTitle, { color: colors.neutral }]}>
            Change Breakdown
          </AppText>
          {pieces.map(([label, count]) => (
            <View key={label} style={[styles.piece, { backgroundColor: colors.surface }]}>
              <AppText variant="sm" weight="medium" style={{ color: colors.neutralStrong }}>
                {count}× {label}
              </AppText>
            </View>
          ))}
        </View>
      ) : null}
      {onKeepChange ? (
        <SwitchRow
          label={owesBesideChange ? 'Take the change off what they owe' : 'Keep change as credit'}
          value={preview.changeToCredit}
          onChange={onKeepChange}
        />
      ) : null}
    </View>
  );
}

interface NoChangePanelProps {
  /** In words, as the bill. */
  goesToDebt: string;
  bill: string;
  disabled: boolean;
  onGiveChange(): void;
}

/** Whoever is handed more than the bill gives change by habit, and the drawer would lack it. */
export function NoChangePanel({ goesToDebt, bill, disabled, onGiveChange }: NoChangePanelProps) {
  const colors = useThemeColor();
  return (
    <View aria-live="polite" style={[styles.panel, { backgroundColor: colors.warningSurface }]}>
      <AppText variant="xl" weight="bold" style={{ color: colors.neutralStrong }}>
        No change: {goesToDebt} goes to the older debt
      </AppText>
      <Button variant="outline" title={`Take ${bill} and give change`} disabled={disabled} onPress={onGiveChange} />
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 8, padding: 12, borderRadius: KIT_RADIUS.card },
  pieces: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  piecesTitle: { width: '100%' },
  piece: { paddingHorizontal: 8, paddingVertical: 4, borderRadius: KIT_RADIUS.pill },
});
