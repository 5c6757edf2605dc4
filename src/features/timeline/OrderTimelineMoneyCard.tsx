/*
 * Draws the payment summary of an order: a progress bar with a caption, the money lines from total
 * down to owed, and optional sections for applied debt, a warning and pending cheques. The figures
 * come ready-made in the summary; apart from the percentage, nothing is calculated here. Paid rows
 * and pending cheques can lead to the timeline: a lookup from the caller turns the row's key or id
 * into an event id, jumpTo wraps that in a handler, and MoneyLine becomes a button when it
 * receives one.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Card, KIT_RADIUS } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { formatCurrency } from '@/lib/money';
import { type FormatMoney, joinFacts, type SalePaymentSummary } from '@/lib/orders/timeline/records';
import { settlementIconForTenderKey } from '@/lib/orders/timeline/settlement-modes';
import { SALE_ALLOCATIONS_NOT_LOADED_LABEL } from '@/lib/receivables/unsplit-payments';
import { paidTowardEarlierBalanceLine } from '@/lib/sales/paid-labels';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Fact, type } from './text';

interface MoneyCardProps {
  presentation: SalePaymentSummary;
  currencyCode: string;
  /**
   * Without this callback no line can be pressed, whatever the two lookups below return.
   */
  onJumpToTimeline?: (eventId: string) => void;
  /**
   * Finds the timeline event for a paid row by its tender key. Null means there is nothing to jump
   * to, and the line stays plain.
   */
  timelineTargetForPaid?: (tenderKey: string) => string | null;
  timelineTargetForPendingCheque?: (ledgerRowId: string) => string | null;
}

/**
 * The cases are tried in order and the first match wins. A cancelled order shows no percentage,
 * and mentions money collected only if there was some. With nothing payable and at least one
 * taken-off row, "0% cleared" would mislead, so the text says that nothing is left to pay.
 * Otherwise the amounts follow the percentage when payable is above zero: 2500 paid of 10000 gives
 * "25% cleared" and then both amounts.
 */
function captionOf(summary: SalePaymentSummary, percent: number, money: FormatMoney): string {
  const { paidTotalCents: paid, payableCents: payable } = summary;
  if (summary.orderCancelled) return joinFacts('Cancelled', paid > 0 && `${money(paid)} collected`, 'nothing owed');
  if (payable === 0 && summary.takenOffRows.length > 0) return 'Nothing left to pay';
  return joinFacts(`${percent}% cleared`, payable > 0 && `${money(paid)} of ${money(payable)}`);
}

/**
 * Gives at most one warning. Incomplete allocations come first and hide a mismatch in the sums,
 * and the summary's own message takes precedence over the general label.
 */
function warningOf(summary: SalePaymentSummary): string | null {
  if (summary.allocationsIncomplete) return summary.allocationsIncompleteMessage ?? SALE_ALLOCATIONS_NOT_LOADED_LABEL;
  return summary.sumsAlign ? null : "Doesn't add up — check records";
}

/**
 * Tells headings from content in appliedDebtText by their wording. The first two phrases need only
 * start the line, but "Applied to debt" must be the whole line, because the $ belongs to that
 * alternative alone. Rewording these lines where they are built changes their style here: a line
 * that no longer matches is drawn as strong text.
 */
const isDebtHeading = (line: string) => /^(Payment received|Customer still owes|Applied to debt$)/.test(line);

export function OrderTimelineMoneyCard({
  presentation: summary,
  currencyCode,
  onJumpToTimeline,
  ...targets
}: MoneyCardProps) {
  const colors = useThemeColor();
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  // Gives a handler only when there is both a target and a callback. An undefined result is what
  // makes MoneyLine draw a plain row.
  const jumpTo = (id: string | null | undefined) => (id && onJumpToTimeline ? () => onJumpToTimeline(id) : undefined);
  // An earlier balance of zero or undefined hides its line, and an absent or empty appliedDebtText
  // hides its section. The debt lines are keyed by position and text together, since the same text
  // may occur twice.
  const { payableCents, paidTowardEarlierBalanceCents: earlierCents, appliedDebtText } = summary;
  // With nothing payable the result is 0, which avoids a division by zero. Paying more than was
  // due is capped, so 12000 paid of 10000 gives 100 and not 120, and the bar keeps within its
  // track.
  const percent = payableCents > 0 ? Math.min(100, Math.round((summary.paidTotalCents / payableCents) * 100)) : 0;
  const warning = warningOf(summary);
  // Shared by the applied debt and pending cheque sections, so both start with the same rule above
  // them.
  const divided = [styles.section, { borderTopColor: colors.surfaceBorder }];
  return (
    <Card style={styles.card}>
      <SectionHeading>Payment summary</SectionHeading>
      <View style={[styles.track, { backgroundColor: colors.surfaceBorder }]}>
        <View
          style={[
            styles.bar,
            { width: `${percent}%`, backgroundColor: percent === 100 ? colors.success : colors.primary },
          ]}
        />
      </View>
      <Fact text={captionOf(summary, percent, money)} />
      <View>
        <MoneyLine label="Total" cents={summary.totalCents} currencyCode={currencyCode} icon="receipt-outline" bold />
        {summary.takenOffRows.map(({ key, label, cents }) => (
          <MoneyLine key={key} label={label} cents={cents} currencyCode={currencyCode} icon="arrow-undo-outline" />
        ))}
        {summary.paidRows.map(({ key, label, cents }) => (
          <MoneyLine
            key={key}
            label={label}
            cents={cents}
            currencyCode={currencyCode}
            icon={settlementIconForTenderKey(key)}
            onPress={jumpTo(targets.timelineTargetForPaid?.(key))}
          />
        ))}
        {summary.cancelledCents > 0 ? (
          <MoneyLine
            label="Cancelled"
            cents={summary.cancelledCents}
            currencyCode={currencyCode}
            icon="close-circle-outline"
          />
        ) : null}
        <MoneyLine
          label="Owed"
          cents={summary.owedCents}
          currencyCode={currencyCode}
          icon="alert-circle-outline"
          bold
          emphasize={summary.owedCents > 0}
        />
      </View>
      {earlierCents ? <Fact text={paidTowardEarlierBalanceLine(money(earlierCents))} /> : null}
      {appliedDebtText?.length ? (
        <View style={divided}>
          {appliedDebtText
            .map((line, position) => ({ line, key: `${position}:${line}` }))
            .map(({ line, key }) =>
              isDebtHeading(line) ? (
                <Fact key={key} text={line} />
              ) : (
                <Text key={key} style={[type.strong, { color: colors.neutralStrong }]}>
                  {line}
                </Text>
              ),
            )}
        </View>
      ) : null}
      {warning ? (
        <Text role="alert" style={[type.strongFact, { color: colors.warningStrong }]}>
          {warning}
        </Text>
      ) : null}
      {summary.pendingChequeRows.length > 0 ? (
        <View style={divided}>
          <SectionHeading>Pending cheques</SectionHeading>
          {summary.pendingChequeRows.map(({ id, label, cents }) => (
            <MoneyLine
              key={id}
              label={label}
              cents={cents}
              currencyCode={currencyCode}
              icon="document-text-outline"
              onPress={jumpTo(targets.timelineTargetForPendingCheque?.(id))}
            />
          ))}
          {summary.orderCancelled ? null : <Fact text="Pending cheques stay in Owed until the bank clears them." />}
        </View>
      ) : null}
    </Card>
  );
}

interface MoneyLineProps {
  label: string;
  cents: number;
  currencyCode: string;
  icon: IconName;
  bold?: boolean;
  /**
   * Switches the text, icon and tile to the warning colours. The Owed line sets it while the
   * amount is above zero.
   */
  emphasize?: boolean;
  /**
   * Its presence alone decides whether the line is a button with a chevron or a plain row.
   */
  onPress?: () => void;
}

/**
 * Builds the contents once and then chooses the wrapper, so that plain and pressable lines look
 * the same apart from the chevron. The chevron's slot is rendered even when empty, which keeps the
 * amounts aligned down the card.
 */
function MoneyLine({ label, cents, currencyCode, icon, bold, emphasize, onPress }: MoneyLineProps) {
  const colors = useThemeColor();
  const amount = formatCurrency(cents, currencyCode);
  const text = [bold ? type.strong : type.body, { color: emphasize ? colors.warningStrong : colors.neutralStrong }];
  const parts = (
    <>
      <View style={[styles.tile, { backgroundColor: emphasize ? colors.warningSurface : colors.surfaceMuted }]}>
        <Icon name={icon} size={16} color={emphasize ? colors.warningStrong : colors.neutral} />
      </View>
      <Text style={[text, type.fill]}>{label}</Text>
      <Text style={[text, type.figure]}>{amount}</Text>
      <View style={styles.chevron}>
        {onPress ? <Icon name="chevron-forward" size={16} color={colors.neutral} /> : null}
      </View>
    </>
  );
  // A line that leads nowhere must not be announced as a button. The pressable version below joins
  // label, amount and purpose into one phrase for screen readers.
  if (!onPress) return <View style={styles.line}>{parts}</View>;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${label}, ${amount}. Show on timeline.`}
      onPress={onPress}
      style={styles.line}
    >
      {parts}
    </Pressable>
  );
}

/**
 * The track's hidden overflow rounds the ends of the bar, which has no radius of its own. Every
 * line has the minimum height of a touch target, pressable or not, so the rows keep an even
 * rhythm.
 */
const styles = StyleSheet.create({
  card: { gap: 8 },
  track: { height: 8, borderRadius: KIT_RADIUS.pill, overflow: 'hidden' },
  bar: { height: 8 },
  section: { gap: 4, paddingTop: 12, borderTopWidth: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET },
  tile: { width: 28, height: 28, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  chevron: { width: 16 },
});
