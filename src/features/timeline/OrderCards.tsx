/*
 * Draws two cards about one order from a context that the caller has already loaded: a summary
 * with the headline figure, and the list of items with the totals beneath. Neither card fetches or
 * stores anything, so a change on screen has to come from a new context or a change of theme.
 * Amounts arrive in cents and become text through formatCurrency, in the currency the caller
 * passes. Facts that may be missing are handed to joinFacts as false or absent parts.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { formatCurrency } from '@/lib/money';
import { commercialStatusBadgeTone } from '@/lib/orders/commercial-presentation';
import { fulfilFromText } from '@/lib/orders/order-texts';
import { type FormatDate, joinFacts, type OrderTimelineContext } from '@/lib/orders/timeline/records';
import { itemQuantityText, totalsLineAmount } from '@/lib/orders/timeline/statement';
import { useThemeColor } from '@/theme/theme-store';
import { Fact, type } from './text';

interface OrderCardProps {
  context: OrderTimelineContext;
  currencyCode: string;
}

/** Whose order it is, and the figure that was asked for: what it still owes, or else what it came to. */
export function OrderSummaryCard({ context, currencyCode, formatDate }: OrderCardProps & { formatDate: FormatDate }) {
  const strong = { color: useThemeColor().neutralStrong };
  // The headline gets its "owed" suffix only when owedCents is above zero. At zero or below,
  // totalCents is shown with no suffix.
  const { detail, commercial, moneySummary } = context;
  // Worked out ahead of the markup because an empty result drops the whole line instead of leaving
  // a blank one.
  const fulfilFrom = fulfilFromText(detail);
  return (
    <Card style={styles.summary}>
      <View style={styles.wrapping}>
        <Text style={[type.large, type.figure, strong]}>
          {moneySummary.owedCents > 0
            ? `${formatCurrency(moneySummary.owedCents, currencyCode)} owed`
            : formatCurrency(moneySummary.totalCents, currencyCode)}
        </Text>
        <View>
          <StatusBadge label={commercial.statusLabel} tone={commercialStatusBadgeTone(commercial.key)} />
        </View>
      </View>
      {detail.customerName ? <Text style={[type.strong, strong]}>{detail.customerName}</Text> : null}
      <Fact text={joinFacts(formatDate(detail.createdAt), context.channelLabel, detail.cashierName)} />
      {fulfilFrom ? <Fact text={fulfilFrom} /> : null}
      <Fact text={joinFacts(context.tenderDisplayLabel, commercial.escrowSubtitle)} />
    </Card>
  );
}

/**
 * Keeps the items and the totals in the order the context gives them. item.id and line.key are the
 * React keys, so each must be unique within its own list. The returned note appears only when
 * returnedQuantity is above zero, and the amount beside it is still subtotalCents as given:
 * nothing is deducted here.
 */
export function OrderItemsCard({ context, currencyCode }: OrderCardProps) {
  const colors = useThemeColor();
  const strong = { color: colors.neutralStrong };
  // Binds the currency once, so the quantity text, the item subtotals and the totals lines are
  // formatted alike.
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  return (
    <Card style={styles.items}>
      <SectionHeading>Items</SectionHeading>
      {context.detail.items.map((item) => (
        <View key={item.id} style={styles.line}>
          <View style={type.fill}>
            <Text style={[type.body, strong]}>{item.productName}</Text>
            <Fact
              text={joinFacts(
                itemQuantityText(item, money),
                item.returnedQuantity > 0 && `returned ${item.returnedQuantity}`,
              )}
            />
          </View>
          <Text style={[type.body, type.figure, strong]}>{money(item.subtotalCents)}</Text>
        </View>
      ))}
      <View style={[styles.totals, { borderTopColor: colors.surfaceBorder }]}>
        {context.totalsBreakdown.map((line) => {
          // Label and amount share this style, so a bold line stands out across its full width and
          // not just on one side.
          const text = line.bold ? [type.strong, strong] : [type.fact, { color: colors.neutral }];
          return (
            <View key={line.key} style={styles.line}>
              <Text style={[text, type.fill]}>{line.label}</Text>
              <Text style={[text, type.figure]}>{totalsLineAmount(line, money)}</Text>
            </View>
          );
        })}
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  summary: { gap: 4 },
  wrapping: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  items: { gap: 12 },
  line: { flexDirection: 'row', gap: 12 },
  totals: { gap: 4, paddingTop: 12, borderTopWidth: 1 },
});
