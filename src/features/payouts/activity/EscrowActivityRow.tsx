/*
 * Draws one pressable line of held-money activity: initials, a coloured title, a line of facts and
 * an amount. A single open flag decides whether the detail is a preview among the facts or a full
 * block below, and whether the amount is the fitted text or the full one. The amount is built once
 * and placed under the words or at the right edge, depending on the density setting.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { crmMoneyDisplay } from '@/components/crm/stat-items';
import { Initials } from '@/components/kit/Initials';
import { RowText, type TextTone } from '@/components/kit/LongList';
import { useFittingMoney } from '@/components/money/use-fitting-money';
import { showSuccessToast } from '@/components/overlays/toast';
import { escrowActivityDetailPreview } from '@/lib/payouts/activity-words';
import { copyText } from '@/platform/clipboard';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { usePayoutCountdown } from '../batch/use-payout-checks';

const AVATAR = 36;

/**
 * Keyed by the exact words of the label, so a label that is reworded elsewhere falls back to
 * `neutralStrong` in the row. The lookup uses the bare label, not the title, so a running
 * countdown doesn't cost the row its tone.
 */
const TONES = new Map<string, TextTone>([
  ['Paid', 'success'],
  ['Failed', 'danger'],
  ['Reversed', 'danger'],
  ...['Queued', 'Held back', 'Processing', 'Submitting', 'Status unknown'].map(
    (label) => [label, 'warningStrong'] as const,
  ),
]);

interface EscrowActivityRowProps {
  label: string;
  /** Who did it; nobody for what happened by itself. */
  actorName: string | null;
  whenLabel: string;
  amountCents: number | null;
  currencyCode: string;
  detail: string;
  /** Of a payout that hasn't ended yet. */
  isUnderWay: boolean;
}

/** One thing that happened to held money. A press shows all there is to say of it. */
export function EscrowActivityRow({
  label,
  whenLabel,
  amountCents,
  currencyCode,
  detail,
  isUnderWay,
  ...row
}: EscrowActivityRowProps) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  const isStacked = useUiDensity().stackTitleAndPrice;
  // Called on every render with the flag as its argument, because a hook can't sit behind a
  // condition. A falsy answer leaves the title as the bare label.
  const countdown = usePayoutCountdown(isUnderWay);
  const title = countdown ? `${label} · ${countdown}` : label;
  // An empty name counts as nobody too. The word chosen here feeds the facts, the initials and the
  // avatar colours alike, so they agree.
  const actor = row.actorName || 'System';
  const avatar = getThemeAvatarPalette(actor, colors.mode === 'dark');
  // Only null means that there is no amount; 0 cents is still formatted as money.
  const { value, fullValue } = amountCents === null ? NO_AMOUNT : crmMoneyDisplay(amountCents, currencyCode);
  const { shown, probe } = useFittingMoney(fullValue, value, styles.amount);
  const { preview, hasMore } = escrowActivityDetailPreview(detail);
  // Once the row is open the detail leaves this line, because the block below shows it whole.
  // Empty and false entries are filtered out before joining, so no separator is left hanging.
  const facts = [actor, whenLabel, detail && !isOpen && (hasMore ? `${preview} …` : preview)];
  const copy = async () => {
    // A detail of nothing but spaces copies nothing, and the toast waits for `copyText` to report
    // that it worked.
    if (detail.trim() && (await copyText(detail.trim()))) showSuccessToast('Copied');
  };
  const amount = (
    <View style={isStacked ? null : styles.end}>
      {probe}
      <AppText
        accessibilityLabel={fullValue}
        numberOfLines={1}
        style={[styles.amount, !isStacked && styles.right, { color: colors.neutralStrong }]}
      >
        {isOpen ? fullValue : shown}
      </AppText>
    </View>
  );
  return (
    <View style={[styles.rule, { borderColor: colors.surfaceBorder, backgroundColor: colors.surface }]}>
      <Pressable
        role="button"
        accessibilityLabel={[title, fullValue, actor, whenLabel].join(', ')}
        accessibilityHint={isOpen ? 'Collapses the details' : 'Shows the details. Long press to copy them'}
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        onLongPress={copy}
        style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
      >
        <View style={[styles.avatar, { backgroundColor: avatar.background }]}>
          <Initials name={actor} color={avatar.foreground} within={AVATAR} />
        </View>
        <View style={styles.words}>
          <RowText weight="bold" tone={TONES.get(label) ?? 'neutralStrong'} numberOfLines={2}>
            {title}
          </RowText>
          <RowText tone="neutral" numberOfLines={2}>
            {facts.filter(Boolean).join(' · ')}
          </RowText>
          {isStacked ? amount : null}
        </View>
        {isStacked ? null : amount}
      </Pressable>
      {isOpen && detail ? (
        <AppText variant="sm" selectable style={[styles.detail, { color: colors.neutralStrong }]}>
          {detail}
        </AppText>
      ) : null}
    </View>
  );
}

/**
 * Read when a row renders, by which time the module has run to its end, so it may stand below the
 * component.
 */
const NO_AMOUNT = { value: '—', fullValue: '—' };

/**
 * The left padding of `detail` adds up the row's padding, the avatar and the gap, 16 + 36 + 12 =
 * 64, so the text starts right under the title. Change those values together.
 */
const styles = StyleSheet.create({
  rule: { borderBottomWidth: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 68, paddingHorizontal: 16, outlineOffset: -3 },
  avatar: { alignItems: 'center', justifyContent: 'center', width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  end: { width: '30%', maxWidth: 180, alignItems: 'flex-end' },
  amount: { fontSize: 15, fontWeight: '700', fontVariant: ['tabular-nums'] },
  right: { textAlign: 'right' },
  detail: { paddingLeft: 16 + AVATAR + 12, paddingRight: 16, paddingBottom: 12 },
});
