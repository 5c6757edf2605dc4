/*
 * Lists a customer's recorded cheques under a heading with their count or total, and draws nothing
 * when there are none. What can be pressed depends on the callbacks: with neither of them the
 * notice is only for reading. It keeps no state and changes no cheque itself, but hands the choice
 * to its parent.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button, KIT_RADIUS } from '@/components/kit';
import { Note } from '@/components/payments/Note';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { chequeListStatusLabel, type PendingChequeItem } from '@/lib/receivables/cheque-list';
import { formatChequeQueueDate } from '@/lib/receivables/cheque-texts';
import { sumLines } from '@/lib/receivables/settlement';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface PendingChequeNoticeProps {
  cheques: readonly PendingChequeItem[];
  /**
   * Turns the heading into a button. Without it the heading is plain text with the same total.
   */
  onManageCheques?(): void;
  /**
   * Turns each line into a button that passes its cheque's id.
   */
  onOpenCheque?(chequeId: string): void;
}

/** A customer's uncleared cheques, so that nobody records one again or wonders why the due stands. */
export function PendingChequeNotice({ cheques, onManageCheques, onOpenCheque }: PendingChequeNoticeProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const count = cheques.length;
  if (count === 0) return null;
  // Covers all cheques passed in, whatever their status. One cheque gives the button title "Update
  // cheque · total", three give "Update cheques (3) · total".
  const total = money(sumLines(cheques));
  return (
    <View style={[styles.notice, { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder }]}>
      {onManageCheques ? (
        <Button
          variant="outline"
          size="sm"
          title={`${count === 1 ? 'Update cheque' : `Update cheques (${count})`} · ${total}`}
          icon={<Icon name="chevron-down" size={14} color={colors.primary} />}
          accessibilityLabel={`Update cheque status${count === 1 ? '' : `, ${count} cheques`}`}
          onPress={onManageCheques}
        />
      ) : (
        <AppText variant="sm" weight="bold" style={{ color: colors.neutralStrong }}>
          Recorded cheques · {total}
        </AppText>
      )}
      {cheques.map(({ id, chequeNumber, amountCents, status, dueDate }) => {
        // Used in both the visible line and the spoken label, so the two name the same status.
        const label = chequeListStatusLabel(status);
        // Brings its own separator, so a cheque without a due date doesn't end in a stray dot.
        const due = dueDate ? ` · Due ${formatChequeQueueDate(dueDate)}` : '';
        // The same text serves as a bare line or as the content of a button. It has a key of its
        // own because in the bare case it is the outermost element of the list item.
        const line = (
          <AppText key={id} variant="sm" style={[styles.words, { color: colors.neutralStrong }]}>
            {`${chequeNumber ? `#${chequeNumber}` : 'Cheque'} · ${money(amountCents)} · ${label}${due}`}
          </AppText>
        );
        // Without a callback there is nothing to open, so the line gets neither the button role
        // nor the chevron.
        if (!onOpenCheque) return line;
        return (
          <Pressable
            key={id}
            role="button"
            accessibilityLabel={`Update cheque ${chequeNumber ?? ''}, ${label}`}
            onPress={() => onOpenCheque(id)}
            style={styles.line}
          >
            {line}
            <Icon name="chevron-forward" size={16} color={colors.neutral} />
          </Pressable>
        );
      })}
      <Note>Already recorded. Due reduces when cleared.</Note>
    </View>
  );
}

/**
 * A line that can be pressed is at least one touch target high. Its words grow to push the chevron
 * to the far end, and shrink so that long text wraps before it.
 */
const styles = StyleSheet.create({
  notice: { gap: 4, padding: 12, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET },
  words: { flexGrow: 1, flexShrink: 1 },
});
