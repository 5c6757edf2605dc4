/*
 * Draws one sale as a pressable row with its detail underneath. Whether it is open is not state
 * here: the caller opens it by passing a `detail` node, and a press only reports back through
 * `onPress`. The press area holds either table cells from the caller or the card built here. The
 * spoken label is put together from the row itself, so it is the same in both layouts.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { SaleOriginBadge } from '@/components/sales/SaleOriginBadge';
import type { OrderReportRow } from '@/lib/orders/report/row';
import {
  customerNameOf,
  referenceOf,
  salesPerspectivesTrailingMeta,
  salespersonOf,
  ticketStatusLine,
} from '@/lib/orders/report/wording';
import { formatPaymentFollowUpMethodLabel } from '@/lib/receivables/follow-up/tickets';
import { saleOriginFilterLabel } from '@/lib/sales/sale-origin';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Ruled } from './ReportList';
import { Words } from './Words';

interface TicketProps {
  row: OrderReportRow;
  /** When it was made. Many sales of a day are to walk-in customers. */
  time: string;
  amount: string;
  /**
   * Shown in the card layout only. With `cells`, the mark is up to whoever builds them.
   */
  needsReview: boolean;
  /** Its cells, where the list is a table. */
  cells?: ReactNode;
  /** There while the ticket is open. */
  detail: ReactNode;
  /**
   * Called for opening and for closing alike; the caller tells them apart.
   */
  onPress(): void;
}

/**
 * The image role and its label give the icon a name for screen readers, which get nothing from its
 * shape and colour.
 */
export function ReviewMark() {
  return (
    <View role="img" aria-label="Needs review">
      <Icon name="alert-circle" size={16} color={useThemeColor().warning} />
    </View>
  );
}

/** One sale, which opens in place. */
export function Ticket({ row, time, amount, needsReview, cells, detail, onPress }: TicketProps) {
  const colors = useThemeColor();
  const isOpen = Boolean(detail);
  const status = salesPerspectivesTrailingMeta(row);
  const statusLine = ticketStatusLine(status.label, formatPaymentFollowUpMethodLabel(row.paymentMethod));
  // `filter(Boolean)` drops empty parts before the join, so a sale without a salesperson is not
  // read with a doubled comma. `??` falls back to the card only when `cells` is null or undefined;
  // `false` would leave the row blank. The detail sits beside the `Pressable`, not in it, so a tap
  // on its contents does not fold the ticket.
  return (
    <Ruled>
      <Pressable
        role="button"
        accessibilityLabel={[customerNameOf(row), amount, time, referenceOf(row.id), salespersonOf(row), statusLine]
          .filter(Boolean)
          .join(', ')}
        accessibilityHint={isOpen ? 'Collapse purchased items and actions' : 'Show purchased items and actions'}
        accessibilityState={{ expanded: isOpen }}
        onPress={onPress}
        style={({ pressed, hovered }) => [
          styles.ticket,
          (pressed || hovered) && rowHighlight(colors),
          isOpen && { backgroundColor: colors.surfaceAccent },
        ]}
      >
        {isOpen ? <View style={[styles.bar, { backgroundColor: colors.primary }]} /> : null}
        {cells ?? (
          <View style={styles.card}>
            <View style={styles.first}>
              <Words as="title" style={styles.name}>
                {customerNameOf(row)}
              </Words>
              <Words as="figure">{amount}</Words>
            </View>
            <View style={styles.facts}>
              <Words as="note">{[time, salespersonOf(row)].filter(Boolean).join(' · ')}</Words>
              <SaleOriginBadge compact origin={row.origin} />
              <Words as="note">{saleOriginFilterLabel(row.origin)}</Words>
              {needsReview ? <ReviewMark /> : null}
            </View>
            <Words as="note" tone={status.tone}>
              {statusLine}
            </Words>
          </View>
        )}
      </Pressable>
      {detail}
    </Ruled>
  );
}

/**
 * The bar is positioned absolutely, so opening a ticket does not push its content aside. The
 * negative outline offset draws the focus ring inside the row. The name asks for 120 and grows;
 * when the amount no longer fits beside it, it wraps below.
 */
const styles = StyleSheet.create({
  ticket: { outlineOffset: -3 },
  bar: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 3 },
  card: { gap: 4, minHeight: 88, paddingHorizontal: 16, paddingVertical: 12 },
  first: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  name: { flexGrow: 1, flexBasis: 120 },
  facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
});
