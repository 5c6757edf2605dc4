/*
 * Draws one statement entry: its title and amount, when it happened, what it did to the balance,
 * and for a payment the sales it was split over. The row arrives with its amounts worked out; this
 * code puts them into words and decides which links to offer. Presses go back through the
 * callbacks with the sale id or ledger row they concern.
 */
import { StyleSheet, View } from 'react-native';
import { formatCurrency } from '@/lib/money';
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { allocationLineStatusSuffix, creditOrderCode } from '@/lib/receivables/ledger-texts';
import { accountBalanceAfterLabel } from '@/lib/receivables/running-balance';
import { type StatementLedgerRow, type StatementRow, statementDateText } from '@/lib/receivables/statement';
import { splitTarget } from '@/lib/receivables/statement/entries';
import { legacyPaymentTrackingLabel } from '@/lib/receivables/unsplit-payments';
import { wordOf } from '@/lib/values/words';
import { useThemeColor } from '@/theme/theme-store';
import { Line, layout, TextLink } from '../parts';

interface StatementRowProps {
  row: StatementRow;
  currency: string;
  timeZone: string;
  onOrder(saleId: string): void;
  onCheque(ledgerRow: StatementLedgerRow): void;
  /**
   * balanceCents is the row's own balance, the one shown as the balance after it.
   */
  onPrint(ledgerRow: StatementLedgerRow, balanceCents: number): void;
}

export function StatementRowView(props: StatementRowProps) {
  const { row, currency, timeZone } = props;
  // A row may come without a transaction. The cheque and receipt links and the payment's split
  // lines depend on it, while the order link does not.
  const { orderId, transaction, effectCents } = row;
  const colors = useThemeColor();
  const money = (cents: number) => formatCurrency(cents, currency);
  // The sign is said as a word and the amount printed without it: an effect of -500 becomes
  // "Credit" with the money text for 500.
  const effect =
    effectCents === 0 ? 'Balance unchanged' : `${effectCents > 0 ? 'Debit' : 'Credit'} ${money(Math.abs(effectCents))}`;
  // Parts that are missing are filtered out before joining, so no separator is left dangling.
  const when = [
    statementDateText(row.at, 'second', timeZone),
    creditOrderCode(orderId),
    transaction?.visit_id && 'Field',
  ];
  // "View order" is left out when a transaction has splits and the order is not cancelled, as the
  // split lines then carry the links to the sales.
  return (
    <View style={[layout.listRow, { borderColor: colors.surfaceBorder }]}>
      <View style={layout.row}>
        <Line look="strong" style={layout.fill}>
          {row.title}
        </Line>
        <Line look="strong">{money(row.amountCents)}</Line>
      </View>
      <View style={[layout.wrap, styles.apart]}>
        <Line look="small">{when.filter(Boolean).join(' · ')}</Line>
        <Line
          look="small"
          tone="neutralStrong"
        >{`${effect} · ${accountBalanceAfterLabel(row.balanceCents, money)}`}</Line>
      </View>
      {row.remark !== '' && <Line look="small">{row.remark}</Line>}
      {transaction && row.kind === 'payment' && <CreditTransactionAllocationLines {...props} payment={transaction} />}
      <View style={[layout.wrap, styles.links]}>
        {orderId && (!transaction || row.cancelledOrder || !row.splits?.length) && (
          <TextLink label="View order" spoken="View linked order" onPress={() => props.onOrder(orderId)} />
        )}
        {transaction?.type === 'cheque' && <TextLink label="Open Cheque" onPress={() => props.onCheque(transaction)} />}
        {transaction && row.kind === 'payment' && (
          <TextLink label="Print receipt" onPress={() => props.onPrint(transaction, row.balanceCents)} />
        )}
      </View>
    </View>
  );
}

/** Where a payment went. */
function CreditTransactionAllocationLines({
  row,
  payment,
  currency,
  onOrder,
}: StatementRowProps & { payment: StatementLedgerRow }) {
  const { splits = [] } = row;
  // When this gives a text, it stands in place of the split lines. It is told whether there are
  // splits, among other things, to decide.
  const untracked = legacyPaymentTrackingLabel({
    paymentType: payment.type,
    notes: payment.notes,
    saleId: payment.transaction_id,
    hasAllocationRows: splits.length > 0,
    balanceEffectCents: row.effectCents,
  });
  if (untracked)
    return (
      <Line look="small" style={styles.italic}>
        {untracked}
      </Line>
    );
  // One line per share, such as an amount "to" its target, with a suffix made from the share's
  // status, the cheque's status and the server's note.
  return splits.map((part, place) => {
    const { saleId, serverNote } = part;
    const suffix = allocationLineStatusSuffix(part.status, chequeStatus(payment.cheque_details), serverNote);
    const text = `${formatCurrency(part.amountCents, currency)} to ${splitTarget(part)}${suffix}`;
    // A reversed share is struck through and is no link, even if it has a sale id. A share without
    // a sale id is plain text too.
    const isReversed = wordOf(part.status) === 'reversed';
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a payment's shares are only ever added to.
      <View key={place} style={styles.indented}>
        {saleId && !isReversed ? (
          <TextLink label={text} onPress={() => onOrder(saleId)} />
        ) : (
          <Line look="small" style={isReversed && styles.struck}>
            {text}
          </Line>
        )}
        {Boolean(serverNote) && (
          <Line look="small" tone="warningStrong" style={styles.indented}>
            {serverNote}
          </Line>
        )}
      </View>
    );
  });
}

/**
 * Links are 44 high around small text, so the negative margins take back 8 above and 8 below.
 * Without links, the height of 12 offsets most of those 16, leaving -4 instead of -16.
 */
const styles = StyleSheet.create({
  apart: { justifyContent: 'space-between' },
  links: { marginTop: -8, marginBottom: -8, minHeight: 12 },
  indented: { paddingLeft: 12 },
  italic: { fontStyle: 'italic' },
  struck: { textDecorationLine: 'line-through' },
});
