/*
 * Renders one payment as a list row, either as table cells or as a compact two-line layout, with
 * an optional checkbox before it and a details panel below it. The parent owns the open and ticked
 * states and hands in the formatted dates and the money formatter; the row reports presses back.
 * Status, store share and amount are worked out once at the top and feed both layouts. The panel
 * is mounted only while the row is open, and it is the panel that reads the sold lines, so a
 * closed row doesn't ask for them.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Loaded, useLocalData } from '@/components/data';
import { Button } from '@/components/kit';
import { RowText, type TextTone } from '@/components/kit/LongList';
import type { LedgerItem, PayoutLedgerRow } from '@/lib/payouts/ledger';
import { isPayoutUnderWay } from '@/lib/payouts/payout-rows';
import { readEscrowLines } from '@/services/payouts/escrow-sales';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { usePayoutCountdown } from '../batch/use-payout-checks';

/**
 * Looked up by row.state, so a new state needs an entry here. The const assertion keeps the
 * literal names, which lets the result be assigned to TextTone.
 */
const TONES = { review: 'danger', paid: 'neutral', in_progress: 'warningStrong', held: 'warningStrong' } as const;

/**
 * The flex values are shares of the width left after gaps and padding. They add up to 6.4, so with
 * 640 points to share, reference gets 110 and customer 160. Each key must also exist in the cells
 * object of PayoutRow.
 */
export const PAYOUT_COLUMNS = [
  { key: 'reference', label: 'Reference', flex: 1.1 },
  { key: 'customer', label: 'Customer', flex: 1.6 },
  { key: 'date', label: 'Date', flex: 1.3 },
  { key: 'amount', label: 'Amount', flex: 1 },
  { key: 'state', label: 'Status', flex: 1.4 },
] as const;

/**
 * Texts arrive already formatted, so the row itself knows nothing of time zones or currency.
 */
interface PayoutRowProps {
  row: PayoutLedgerRow;
  /**
   * Shown as a cell in the table. In the compact layout it moves to the details panel and the
   * spoken label, while the row shows dayText.
   */
  dateText: string;
  /** All that a phone has room for in the list. */
  dayText: string;
  /**
   * Used only while the status reads "Failed". When empty, the status stands alone.
   */
  failureText: string;
  money(cents: number): string;
  isTable: boolean;
  /**
   * Held by the parent. The row doesn't flip it itself but calls onPress and waits for the new
   * value.
   */
  isOpen: boolean;
  /** Undefined for somebody who may not pay out. */
  tick?: { checked: boolean; disabled: boolean; onPress(): void };
  onPress(): void;
}

/** One payment: what was paid, what of it the outlet gets, and where that is now. */
export function PayoutRow({
  row,
  dateText,
  dayText,
  failureText,
  money,
  isTable,
  isOpen,
  tick,
  onPress,
}: PayoutRowProps) {
  const colors = useThemeColor();
  // The hook runs on every render and takes the condition as an argument, because hooks can't be
  // called conditionally. When it gives null or undefined, the stored state label is shown.
  const status = usePayoutCountdown(isPayoutUnderWay(row.record)) ?? row.stateLabel;
  // This compares the displayed wording, so changing the "Failed" label elsewhere would silently
  // drop the reason. A failureText of "Account closed" gives "Failed · Account closed".
  const statusLine = status === 'Failed' && failureText ? `${status} · ${failureText}` : status;
  // Empty when the outlet gets the full amount. With 1000 gross and 950 net it becomes " · Store
  // share " followed by money(950). The leading separator lets the compact layout append it
  // straight after the reference.
  const share = row.netCents === row.grossCents ? '' : ` · Store share ${money(row.netCents)}`;
  const gross = money(row.grossCents);
  const tone: TextTone = TONES[row.state];
  // The table picks these by column key. The compact layout reuses only the amount cell and builds
  // its other texts itself.
  const cells = {
    reference: <RowText>{row.reference}</RowText>,
    customer: <RowText>{row.customerName}</RowText>,
    date: <RowText tone="neutral">{dateText}</RowText>,
    amount: <RowText weight="bold">{gross}</RowText>,
    state: (
      <RowText tone={tone} numberOfLines={2}>
        {statusLine}
      </RowText>
    ),
  };
  // The checkbox and the row body are sibling pressables, so ticking a payment doesn't also open
  // it. The fact passed to Details is whatever the chosen layout left out: the table lacks the
  // store share, so the share goes there without its leading separator, and the compact row lacks
  // the full date, so reference and date go there.
  return (
    <View style={[styles.rule, { borderColor: colors.surfaceBorder }]}>
      <View style={[styles.line, tick?.checked && { backgroundColor: colors.primarySoft }]}>
        {tick ? (
          <Pressable
            role="checkbox"
            accessibilityLabel={`Select payment ${row.reference}`}
            accessibilityState={{ checked: tick.checked, disabled: tick.disabled }}
            disabled={tick.disabled}
            hitSlop={8}
            onPress={tick.onPress}
            style={styles.tick}
          >
            <Icon
              name={tick.checked ? 'checkbox' : 'square-outline'}
              size={20}
              color={tick.disabled ? colors.neutralSubtle : colors.primary}
            />
          </Pressable>
        ) : null}
        <Pressable
          role="button"
          accessibilityLabel={
            isTable
              ? [row.reference, row.customerName, gross, status].join(', ')
              : [row.customerName, gross, status, dateText].join(', ')
          }
          accessibilityHint={isOpen ? 'Collapses the details' : 'Shows the details'}
          accessibilityState={{ expanded: isOpen }}
          onPress={onPress}
          style={({ pressed, hovered }) => [styles.body, (pressed || hovered) && rowHighlight(colors)]}
        >
          {isTable ? (
            PAYOUT_COLUMNS.map(({ key, flex }) => (
              <View key={key} style={[styles.cell, { flex }, key === 'amount' && styles.right]}>
                {cells[key]}
              </View>
            ))
          ) : (
            <>
              <View style={styles.fill}>
                <RowText weight="bold">{row.customerName}</RowText>
                <RowText tone="neutral" numberOfLines={share ? 2 : 1}>
                  {`${dayText} · ${row.reference}${share}`}
                </RowText>
              </View>
              <View style={styles.end}>
                {cells.amount}
                <RowText tone={tone} numberOfLines={2} style={styles.statusLine}>
                  {statusLine}
                </RowText>
              </View>
            </>
          )}
        </Pressable>
      </View>
      {isOpen ? (
        <Details row={row} money={money} fact={isTable ? share.replace(' · ', '') : `${row.reference} · ${dateText}`} />
      ) : null}
    </View>
  );
}

/**
 * Uses || rather than ??, so an empty abbreviation also falls through to the unit's name.
 */
const unitOf = (item: LedgerItem) => item.selectedUomAbbreviation || item.selectedUomName || '';

interface DetailsProps {
  row: PayoutLedgerRow;
  money(cents: number): string;
  /** What the row had no room for. */
  fact: string;
}

/**
 * A row of kind "collect" gets a fixed sentence. Any other kind gets its sold lines and, with the
 * right permission, a way into Orders.
 */
function Details({ row, money, fact }: DetailsProps) {
  const colors = useThemeColor();
  const { can } = usePermission();
  const isCollection = row.kind === 'collect';
  // The hook is called for collections too, since hooks can't be skipped, but with a null key, and
  // the branch below doesn't use its result. A payment absent from the returned map becomes an
  // empty list, which shows as "No line items on this payment."
  const lines = useLocalData(isCollection ? null : row.id, ['sale_items', 'transaction_items'], async () => {
    const read = await readEscrowLines([row.id]);
    return read.get(row.id) ?? [];
  });
  // The timestamp makes the parameters differ on each press, so opening the same order a second
  // time doesn't look like the same navigation. It is turned into a string because route
  // parameters are text.
  const openOrder = () =>
    router.push({ pathname: '/(tabs)/orders', params: { openOrderId: row.id, openedAt: String(Date.now()) } });
  // The words serve as the key unless one is given. List items pass their id, because two lines
  // with the same product, quantity and subtotal would otherwise share a key.
  const text = (words: string, key = words) => (
    <AppText key={key} variant="sm" style={{ color: colors.neutralStrong }}>
      {words}
    </AppText>
  );
  // An empty fact is left out altogether, which happens in the table when net equals gross.
  return (
    <View style={[styles.details, { backgroundColor: colors.surfaceMuted }]}>
      {fact ? text(fact) : null}
      {isCollection ? (
        text('Collect payment, no line items.')
      ) : (
        <>
          <Loaded from={lines} what="what was sold">
            {(items) =>
              items.length === 0 ? (
                text('No line items on this payment.')
              ) : (
                <View style={styles.items}>
                  {items.map((item) => {
                    // The ?? keeps a selected quantity of 0 and falls back only on null or
                    // undefined. The trim removes the space left when no unit is known: 2 with
                    // "kg" gives "2 kg", 2 without a unit gives "2".
                    const quantity = `${item.selectedQuantity ?? item.quantity} ${unitOf(item)}`.trim();
                    return text(`${item.productName} · ${quantity} · ${money(item.subtotalCents)}`, item.id);
                  })}
                </View>
              )
            }
          </Loaded>
          {can('orders', 'read') ? (
            <Button
              title="Open in Orders"
              accessibilityLabel={`Open order ${row.reference} in Orders`}
              variant="outline"
              size="sm"
              onPress={openOrder}
              style={styles.open}
            />
          ) : null}
        </>
      )}
    </View>
  );
}

/**
 * The zero minWidth on body, fill and cell lets long names shrink within their share instead of
 * pushing the amount off the row.
 */
const styles = StyleSheet.create({
  rule: { borderBottomWidth: StyleSheet.hairlineWidth },
  line: { flexDirection: 'row', alignItems: 'center' },
  tick: { alignItems: 'center', justifyContent: 'center', width: TOUCH_TARGET, minHeight: TOUCH_TARGET, marginLeft: 4 },
  body: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET + 16,
    paddingHorizontal: 12,
    paddingVertical: 8,
    outlineOffset: -3,
  },
  fill: { flex: 1, minWidth: 0, gap: 2 },
  end: { maxWidth: '45%', alignItems: 'flex-end', gap: 2 },
  statusLine: { textAlign: 'right' },
  cell: { flexBasis: 0, minWidth: 0 },
  right: { alignItems: 'flex-end' },
  details: { gap: 8, paddingHorizontal: 16, paddingVertical: 12 },
  items: { gap: 4 },
  open: { alignSelf: 'flex-start' },
});
