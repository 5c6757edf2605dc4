/*
 * Shows two cards of money totals for a list of sales and, beneath them, notes on further sums.
 * The figures are worked out anew on each render from the rows and accounts that the caller passes
 * in. The chosen card is the caller's state: a tap reports the new view through `onView`, and the
 * `view` prop then marks the card as selected. The only state kept here is whether the notice
 * about payment records is unfolded.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Card } from '@/components/kit';
import { FittedFigure } from '@/components/money/FittedFigure';
import type { OrderReportRow } from '@/lib/orders/report/row';
import {
  salesHeldHeaderCents,
  salesOutstandingSummary,
  salesReceivedHeaderCents,
  salesReconcileTickets,
  salesReconciliationText,
} from '@/lib/sales/cover';
import { openChequeCents } from '@/lib/sales/sale-due';
import type { SalesMoneyView } from '@/lib/sales/sale-money';
import type { SalesMoney as Accounts } from '@/services/receivables/sales-money';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';
import { Words } from './Words';

interface SalesMoneyProps {
  rows: readonly OrderReportRow[];
  accounts: Accounts;
  /**
   * Turns cents into the text shown. The cards, the notes and the reconciliation text go through
   * this one function, so they agree in format.
   */
  money(cents: number): string;
  /**
   * Either a card key or 'all', which leaves both cards unselected.
   */
  view: SalesMoneyView;
  onView(view: SalesMoneyView): void;
}

/**
 * The keys double as values of `SalesMoneyView` and as indexes into `cents` and `inks` below. `as
 * const` keeps them literal, so the compiler checks these uses. A further card needs an entry in
 * both objects.
 */
const CARDS = [
  {
    key: 'received',
    label: 'Received',
    chosen: 'Received so far on these sales, selected. Tap to show all sales.',
    offer: 'Show received sales. Received means money in so far on these sales.',
  },
  {
    key: 'outstanding',
    label: 'Outstanding',
    chosen: 'Still due now, selected. Tap to show all sales.',
    offer: 'Show outstanding sales. Outstanding means still due now.',
  },
] as const;

/** What came in on the listed sales and what is still due. Either figure narrows the list to its sales. */
export function SalesMoney({ rows, accounts, money, view, onView }: SalesMoneyProps) {
  const colors = useThemeColor();
  const isStacked = useUiDensity().stackTitleAndPrice;
  const { ledgers, covers, dueById, walkInIds } = accounts;
  const { outstandingCents, unmatchedCents, walkInCents } = salesOutstandingSummary(
    rows,
    ledgers,
    covers,
    dueById,
    walkInIds,
  );
  const cents = { received: salesReceivedHeaderCents(rows, ledgers), outstanding: outstandingCents };
  const inks = { received: colors.neutralStrong, outstanding: colors.warningStrong };
  const { text, needsReview } = salesReconciliationText(salesReconcileTickets(rows, ledgers, covers), money);
  const heldCents = salesHeldHeaderCents(rows, ledgers);
  // One sale with a cheque still open is enough. A row may have no ledger, hence the optional
  // chaining.
  const hasOpenCheques = rows.some((row) => openChequeCents(ledgers.get(row.id)?.rows) > 0);
  // Tapping the selected card goes back to 'all': with `view` at 'received', a tap on Received
  // sends 'all' and one on Outstanding sends 'outstanding'. A figure of 0 is falsy and so gets the
  // neutral ink. `Reconciliation` is keyed by its text, so a changed text mounts it afresh and
  // folded. The cheque note gives way when that notice is shown.
  return (
    <View style={styles.block}>
      <View style={[styles.cards, isStacked && styles.stacked]}>
        {CARDS.map(({ key, label, chosen, offer }) => (
          <Card
            key={key}
            padded={false}
            selected={view === key}
            accessibilityLabel={`${view === key ? chosen : offer} ${money(cents[key])}`}
            onPress={() => onView(view === key ? 'all' : key)}
            style={[styles.card, !isStacked && styles.fill]}
          >
            <Words as="label">{label}</Words>
            <FittedFigure
              text={money(cents[key])}
              smallest={0.5}
              style={[styles.figure, { color: cents[key] ? inks[key] : colors.neutral }]}
            />
          </Card>
        ))}
      </View>
      {heldCents > 0 ? <Words as="note">{`${money(heldCents)} more is held until it is paid out.`}</Words> : null}
      {walkInCents > 0 ? <Words as="note">{`${money(walkInCents)} more is due from walk-in customers.`}</Words> : null}
      {unmatchedCents > 0 ? (
        <Words as="note">{`${money(unmatchedCents)} more is open on tickets, but on no customer's account.`}</Words>
      ) : null}
      {needsReview ? <Reconciliation key={text} text={text} /> : null}
      {hasOpenCheques && !needsReview ? <Words as="note">Cheques count as received after they clear.</Words> : null}
    </View>
  );
}

/**
 * The label for screen readers stays the same in both states; `expanded` tells them which one it
 * is.
 */
function Reconciliation({ text }: { text: string }) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Pressable
        role="button"
        accessibilityLabel="Review payment records"
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={styles.review}
      >
        <Icon name="warning-outline" size={18} color={colors.warningStrong} />
        <Words as="label" tone="warning">
          Review payment records
        </Words>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} color={colors.warningStrong} />
      </Pressable>
      {isOpen ? <Words as="note">{text}</Words> : null}
    </>
  );
}

/**
 * `minWidth: 0` lets a card get narrower than its content in the browser, where flex items
 * otherwise refuse to. `fill` is left off in the stacked layout, because there `flex: 1` would act
 * on the height instead of the width.
 */
const styles = StyleSheet.create({
  block: { gap: 8, paddingBottom: 12 },
  cards: { flexDirection: 'row', gap: 12, maxWidth: 720 },
  stacked: { flexDirection: 'column' },
  fill: { flex: 1 },
  card: { minWidth: 0, gap: 2, paddingHorizontal: 12, paddingVertical: 10 },
  figure: { fontSize: FONT_SIZE.xl, fontWeight: '700', fontVariant: ['tabular-nums'] },
  review: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET },
});
