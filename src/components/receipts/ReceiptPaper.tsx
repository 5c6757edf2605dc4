/*
 * Draws a receipt as a card, in the order store, facts, items, totals, payment, notes and thanks,
 * with the caller's children at the foot. `ReceiptPaper` has the amounts and wording turned into
 * text by the receipt library and passes them on as label and value pairs. `Rows`, `Line` and
 * `Rule` only lay these out, so no sum is worked out here and a change to a figure belongs in the
 * library.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import type { ReceiptData, ReceiptLineItem } from '@/lib/receipts/receipt-data';
import { describeReceiptLine, describeReceiptMoney, type ReceiptRow } from '@/lib/receipts/receipt-rows';
import { pickReceiptPhone, RECEIPT_THANKS, receiptCustomerDisplayName } from '@/lib/receipts/receipt-rules';
import { formatReceiptDateTime } from '@/lib/receipts/receipt-time';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface ReceiptPaperProps {
  receipt: ReceiptData;
  /**
   * The sale's date is written in this zone, so the caller decides it and not the device.
   */
  timezone: string;
  /** Stands at its foot: the e-VAT block. */
  children?: ReactNode;
}

/** The receipt as the customer gets it, drawn for a screen. */
export function ReceiptPaper({ receipt, timezone, children }: ReceiptPaperProps) {
  const colors = useThemeColor();
  const { store, transaction } = receipt;
  const money = describeReceiptMoney(transaction, store.currency_code);
  // Dropping empty parts before the join avoids a blank line when the location or the phone is
  // missing. With neither, the text is empty and the line isn't drawn at all.
  const contact = [store.location, pickReceiptPhone(store.phone)].filter(Boolean).join('\n');
  // The first pair uses the kind of receipt as its label, with the short reference as its value. A
  // missing cashier becomes an empty text here, and the filter further down removes each pair
  // without a value.
  const facts: ReceiptRow[] = [
    [receipt.receiptType ?? 'Receipt', formatShortOrderReference(transaction.id)],
    ['Date', formatReceiptDateTime(transaction.transaction_date, timezone)],
    ['Customer', receiptCustomerDisplayName(receipt.customer)],
    ['Cashier', transaction.cashier_name ?? ''],
  ];
  const quiet = [styles.small, styles.centred, { color: colors.neutral }];
  const strong = [styles.large, { color: colors.neutralStrong }];
  return (
    <Card padded={false} style={styles.paper}>
      <View style={styles.rows}>
        <Text role="heading" aria-level={2} style={[strong, styles.centred]}>
          {store.name}
        </Text>
        {contact ? <Text style={quiet}>{contact}</Text> : null}
      </View>
      <Rule />
      <Rows rows={facts.filter(([, value]) => value)} />
      <Rule />
      {receipt.items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a receipt never move, and a product may stand twice
        <Line key={index} item={item} currencyCode={store.currency_code} />
      ))}
      <Rule />
      <Rows rows={money.totals} />
      <View style={styles.row}>
        <Text style={strong}>Total</Text>
        <Text style={[strong, styles.value]}>{money.total}</Text>
      </View>
      <Rule />
      <Rows rows={money.payment} />
      {money.notes.length > 0 ? (
        <Text style={[styles.small, { color: colors.neutralStrong }]}>{money.notes.join('\n')}</Text>
      ) : null}
      <Rule />
      <Text style={quiet}>{RECEIPT_THANKS}</Text>
      {children}
    </Card>
  );
}

/** Android dashes a border only when all four sides have one, so three of them are cut off. */
function Rule() {
  const colors = useThemeColor();
  // The outer view is 1 high and hides what sticks out. The inner one is 4 high with a border of
  // 1, so its bottom edge falls outside, and the margin of −1 pushes the left and right edges out
  // too. The dashed top edge is what remains.
  return (
    <View style={styles.rule}>
      <View style={[styles.dashes, { borderColor: colors.surfaceBorderStrong }]} />
    </View>
  );
}

function Rows({ rows }: { rows: readonly ReceiptRow[] }) {
  const colors = useThemeColor();
  // An empty view would still be a child of the card and take up another gap of 12, so nothing is
  // returned instead.
  if (rows.length === 0) return null;
  return (
    <View style={styles.rows}>
      {rows.map(([label, value]) => (
        <View key={label} style={styles.row}>
          <Text style={[styles.small, { color: colors.neutral }]}>{label}</Text>
          <Text style={[styles.small, styles.value, { color: colors.neutralStrong }]}>{value}</Text>
        </View>
      ))}
    </View>
  );
}

function Line({ item, currencyCode }: { item: ReceiptLineItem; currencyCode?: string | null }) {
  const colors = useThemeColor();
  const line = describeReceiptLine(item, currencyCode);
  // A quantity of 2, a unit price of "₵5.00" and the unit "kg" give "2 × ₵5.00 kg"; without a unit
  // the space before it goes too. Remarks follow in the same line, each after a " · ".
  const count = `${line.quantity} × ${line.unitPrice}${line.unit ? ` ${line.unit}` : ''}`;
  return (
    <View>
      <View style={styles.row}>
        <Text numberOfLines={2} style={[styles.item, styles.name, { color: colors.neutralStrong }]}>
          {line.name}
        </Text>
        <Text style={[styles.item, styles.figure, { color: colors.neutralStrong }]}>{line.amount}</Text>
      </View>
      {line.priceBookLabel ? (
        <Text numberOfLines={1} style={[styles.small, { color: colors.primary }]}>
          {line.priceBookLabel}
        </Text>
      ) : null}
      <Text style={[styles.small, { color: colors.neutral }]}>{[count, ...line.remarks].join(' · ')}</Text>
    </View>
  );
}

/**
 * `name` takes the width that the amount leaves over, so a long name wraps and is cut after two
 * lines without squeezing the figure. `tabular-nums` gives digits one width, which keeps
 * right-aligned amounts in line.
 */
const styles = StyleSheet.create({
  paper: { gap: 12, padding: 20 },
  rule: { height: 1, overflow: 'hidden' },
  dashes: { height: 4, marginHorizontal: -1, borderWidth: 1, borderStyle: 'dashed' },
  rows: { gap: 4 },
  row: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  item: { fontSize: FONT_SIZE.md, fontWeight: '500', lineHeight: 22 },
  large: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  centred: { textAlign: 'center' },
  name: { flex: 1 },
  figure: { fontVariant: ['tabular-nums'] },
  value: { flex: 1, textAlign: 'right', fontVariant: ['tabular-nums'] },
});
