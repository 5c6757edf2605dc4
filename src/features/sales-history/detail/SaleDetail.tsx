/*
 * Draws one sale in full: heading, facts, what is still owed, warnings, items and the buttons for
 * acting on it. It decides nothing about permissions or debts: both arrive ready in `actions`,
 * which has to be worked out for the same `row`. The report's gate gives the money format and
 * currency, and the report its timezone. Pressing a button only calls the action's `run`; the
 * dialog that follows is drawn by whoever holds the actions hook.
 */
import { View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Banner, Button } from '@/components/kit';
import { UnsuppliedMoney } from '@/components/orders/UnsuppliedMoney';
import { showActionSheet } from '@/components/overlays/alerts';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import type { OrderReportRow } from '@/lib/orders/report/row';
import {
  customerLabelOf,
  customerNameOf,
  formatReportMethodLabel,
  joinFacts,
  referenceOf,
  salespersonOf,
  ticketStatusLine,
} from '@/lib/orders/report/wording';
import { useThemeColor } from '@/theme/theme-store';
import type { OrderReport } from '../frame/use-order-report';
import { Words } from '../list/Words';
import { PurchasedItems, detailStyles as styles } from './PurchasedItems';
import type { SaleActions } from './use-sale-actions';

interface SaleDetailProps {
  report: OrderReport;
  row: OrderReportRow;
  actions: SaleActions;
  /**
   * Null, absent or empty all mean that no banner is shown.
   */
  reviewNote?: string | null;
  /** Under its row, which says who bought and for how much. */
  inline?: boolean;
}

/**
 * With `inline` the customer, total and status are left out, because the row above already shows
 * them. Facts that come out as `false`, such as "Not sent yet" on a synced sale, drop out of the
 * joined note.
 */
export function SaleDetail({ report: { gate, timezone }, row, actions, reviewNote, inline }: SaleDetailProps) {
  const { dueCents } = actions;
  // `||` rather than `??`, so that an empty label also falls back to the name made from the
  // payment method.
  const method = row.paymentMethodLabel || formatReportMethodLabel(row.paymentMethod);
  return (
    <View style={[styles.body, inline && styles.inline]}>
      <View style={styles.block}>
        {inline ? null : (
          <>
            <Words as="title">{customerLabelOf(row)}</Words>
            <Words as="hero">{gate.money(row.totalCents)}</Words>
            <Words>{ticketStatusLine(row.moneyStatusLabel, method)}</Words>
          </>
        )}
        <Words as="note">
          {joinFacts(
            referenceOf(row.id),
            formatStoreDateTime(row.orderDate, timezone),
            salespersonOf(row),
            row.institutionName,
            !row.synced && 'Not sent yet',
          )}
        </Words>
        {dueCents > 0 ? <Words as="title" tone="warning">{`${gate.money(dueCents)} still due`}</Words> : null}
      </View>
      {row.shortSupplyGoodsCents > 0 ? (
        <UnsuppliedMoney storeId={row.storeId} orderId={row.id} money={gate.money} />
      ) : null}
      {reviewNote ? <Banner tone="warning">{reviewNote}</Banner> : null}
      <PurchasedItems row={row} currencyCode={gate.currencyCode} />
      <TicketActions title={customerNameOf(row)} {...actions} />
    </View>
  );
}

/**
 * The payment, if there is one, gets the full width; the common actions share a wrapping row of
 * buttons. Those buttons are keyed by label, so two common actions of one sale must not carry the
 * same label.
 */
function TicketActions({ title, payment, common, rare }: SaleActions & { title: string }) {
  const colors = useThemeColor();
  // The rare actions wait behind the "more" button, which is drawn only when there is at least
  // one, so the sheet does not open with nothing but "Cancel". Each `run` is passed on as the
  // handler of its entry.
  const showMore = () =>
    showActionSheet(title, undefined, [
      ...rare.map(({ label, run }) => ({ text: label, onPress: run })),
      { text: 'Cancel', style: 'cancel' },
    ]);
  return (
    <View style={styles.block}>
      {payment ? <Button fullWidth title={payment.label} onPress={payment.run} /> : null}
      <View style={styles.buttons}>
        {common.map(({ label, accessibilityLabel, icon, run }) => (
          <Button
            key={label}
            variant="secondary"
            title={label}
            accessibilityLabel={accessibilityLabel}
            icon={<Icon name={icon} size={18} color={colors.primary} />}
            onPress={run}
            style={styles.button}
          />
        ))}
        {rare.length > 0 ? (
          <Button variant="secondary" accessibilityLabel="More ticket actions" onPress={showMore}>
            <Icon name="ellipsis-horizontal" size={18} color={colors.primary} />
          </Button>
        ) : null}
      </View>
    </View>
  );
}
