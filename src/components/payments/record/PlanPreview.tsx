/*
 * Shows a finished payment plan: the totals on top, then a row for each debt with its share. It
 * computes no allocation itself. The plan's credit lines and money lines are summed by sale, and
 * each row looks up its two sums by the debt's sale id. A tap on a row only reports that id
 * through `onPick`; the parent changes `firstIds`, plans again and hands the new plan in.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { FigureRow } from '@/components/payments/FigureRow';
import { useIsOneOfSeveral } from '@/components/place';
import { type CustomerDebtLine, paidLaterNote, UNFINISHED_LINE_LABEL } from '@/lib/receivables/debt-lines';
import { centsBySale, type PaymentPlan } from '@/lib/receivables/payment-plan';
import { sumLines } from '@/lib/receivables/settlement';
import { debtLineTitle } from '@/lib/sales/allocation/breakdown-text';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Note } from '../Note';
import { useOutletMoney } from '../use-outlet-money';

/** A customer may have thousands of open sales. */
const LINES_AT_ONCE = 20;

interface PlanPreviewProps {
  /**
   * Already worked out by the parent, with `firstIds` taken into account. The two must belong
   * together, or the marks on the rows won't fit the shares.
   */
  plan: PaymentPlan;
  /** Those that are paid before the others, and, where the person may choose, a tap on one. */
  firstIds?: readonly string[];
  /**
   * Without it the rows are plain and can't be tapped. With a single debt they are plain too, as
   * there is no order to choose.
   */
  onPick?(saleId: string): void;
}

/** Where the money goes, and what is owed afterwards. */
export function PlanPreview({ plan, firstIds = [], onPick }: PlanPreviewProps) {
  const { money } = useOutletMoney();
  const isOneOfSeveral = useIsOneOfSeveral();
  // Starts at 20 and grows by 100 with each press. Of 250 debts, 20, 120 and 220 are shown, and
  // then all of them.
  const [shownCount, setShownCount] = useState(LINES_AT_ONCE);
  // A sale that gets nothing is missing from these maps, so the rows read it as 0.
  const [creditOn, moneyOn] = [centsBySale(plan.creditLines), centsBySale(plan.money.lines)];
  const { paymentCents, creditCents, accountHoldCents, customerStillOwesCents } = plan.money;
  // Drops below zero once more rows are allowed than there are debts, so the button is tied to a
  // number above 0.
  const hiddenCount = plan.debts.length - shownCount;
  const lastCount = plan.debts.filter((debt) => debt.isPaidLast).length;
  // The hint about unfinished orders makes sense only beside others. With 1 of 3 debts paid last
  // it is shown; with all 3 paid last, the oldest is again the first among them.
  const isMixed = lastCount > 0 && lastCount < plan.debts.length;
  const turn = isMixed ? 'Unfinished orders are paid last' : 'The oldest debt is paid first';
  // Where store credit alone pays, there is no payment row and the credit becomes the main figure.
  // What is still owed is shown even when it is 0.
  return (
    <>
      <View style={styles.figures}>
        {paymentCents > 0 ? (
          <FigureRow isMain label={plan.isWaiting ? 'Cheque' : 'Payment'} figure={money(paymentCents)} />
        ) : null}
        {creditOn.size > 0 ? (
          <FigureRow isMain={paymentCents === 0} label="Store credit used" figure={money(sumLines(plan.creditLines))} />
        ) : null}
        {creditCents > 0 ? <FigureRow label="Added to customer credit" figure={money(creditCents)} /> : null}
        {accountHoldCents > 0 ? <FigureRow label="Stays on the account" figure={money(accountHoldCents)} /> : null}
        <FigureRow
          label={isOneOfSeveral ? 'Customer still owes here' : 'Customer still owes'}
          figure={money(customerStillOwesCents)}
        />
        <Note>{paidLaterNote(plan, customerStillOwesCents, money)}</Note>
      </View>
      {plan.isWaiting ? (
        <Note>
          {`Due is unchanged until the cheque clears.${firstIds.length > 0 ? '' : ' It then pays the oldest debt first.'}`}
        </Note>
      ) : null}
      {onPick && plan.debts.length > 1 ? <Note>{`${turn}. Tap a sale to pay it before the others.`}</Note> : null}
      <View>
        {plan.debts.slice(0, shownCount).map((debt) => (
          <DebtRow
            key={debt.lineKey}
            debt={debt}
            creditCents={creditOn.get(debt.saleId) ?? 0}
            moneyCents={moneyOn.get(debt.saleId) ?? 0}
            isWaiting={plan.isWaiting}
            isFirst={firstIds.includes(debt.saleId)}
            onPress={onPick && plan.debts.length > 1 ? () => onPick(debt.saleId) : undefined}
          />
        ))}
      </View>
      {hiddenCount > 0 ? (
        <Button
          variant="ghost"
          title={`Show more (${hiddenCount})`}
          onPress={() => setShownCount(shownCount + 5 * LINES_AT_ONCE)}
        />
      ) : null}
    </>
  );
}

interface DebtRowProps {
  debt: CustomerDebtLine;
  creditCents: number;
  moneyCents: number;
  /**
   * The money is a cheque that has yet to clear, so its share must not be called paid. Store
   * credit counts at once all the same.
   */
  isWaiting: boolean;
  isFirst: boolean;
  onPress?(): void;
}

/**
 * One debt with its share and what becomes of it. A debt that gets nothing from this payment shows
 * only its title and what it owes.
 */
function DebtRow({ debt, creditCents, moneyCents, isWaiting, isFirst, onPress }: DebtRowProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const paidCents = creditCents + moneyCents;
  // What this debt lacks after both shares: of 4000, with 1000 from credit and 2500 in money, 500
  // is left.
  const leftCents = debt.remainingCents - paidCents;
  // A debt that is covered in full still isn't paid if part of that is a waiting cheque. With 4000
  // owed, 1000 from credit and 3000 by cheque, nothing is left, yet the row says “After
  // clearance”. Covered by credit alone, it says “Paid”.
  const isPaid = leftCents === 0 && !(isWaiting && moneyCents > 0);
  const outcome = isWaiting && moneyCents > 0 ? 'After clearance' : isPaid ? 'Paid' : `${money(leftCents)} left`;
  const title = debtLineTitle(debt);
  // Facts that don't apply are false here and are filtered out before the rest are joined.
  const facts = [
    `Owes ${money(debt.remainingCents)}`,
    debt.isPaidLast && UNFINISHED_LINE_LABEL,
    creditCents > 0 && `${money(creditCents)} from credit`,
  ];
  // Built once, because the same content goes into either the plain row or the one that can be
  // tapped.
  const content = (
    <>
      {onPress ? (
        <Icon
          name={isFirst ? 'arrow-up-circle' : 'arrow-up-circle-outline'}
          size={22}
          color={isFirst ? colors.primary : colors.neutralSubtle}
        />
      ) : null}
      <View style={styles.words}>
        <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <Note>{facts.filter(Boolean).join(' · ')}</Note>
      </View>
      {paidCents > 0 ? (
        <View style={styles.share}>
          <AppText weight="semiBold" style={[styles.figure, { color: colors.neutralStrong }]}>
            {money(paidCents)}
          </AppText>
          <AppText variant="sm" style={[styles.figure, { color: isPaid ? colors.success : colors.warningStrong }]}>
            {outcome}
          </AppText>
        </View>
      ) : null}
    </>
  );
  const frame = [styles.row, { borderTopColor: colors.surfaceBorder }];
  // Only a row that can be picked becomes a checkbox, so a screen reader offers no choice where
  // there is none.
  if (!onPress) return <View style={frame}>{content}</View>;
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={`Pay ${title} first`}
      accessibilityState={{ checked: isFirst }}
      onPress={onPress}
      style={({ pressed, hovered }) => [frame, (pressed || hovered) && rowHighlight(colors)]}
    >
      {content}
    </Pressable>
  );
}

/**
 * Digits of equal width keep the amounts aligned from row to row.
 */
const styles = StyleSheet.create({
  figures: { gap: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 8, borderTopWidth: 1 },
  words: { flex: 1 },
  share: { alignItems: 'flex-end' },
  figure: { fontVariant: ['tabular-nums'] },
});
