/*
 * Shows the statement as a list, with the period, a type filter, warnings, totals and a search
 * field above the rows. The statement and its period belong to the history passed in; the filter,
 * the search text and the open cheque are kept here. Filter and search narrow the rows but not the
 * totals, which come from the statement itself. Pressing a link in a row opens the order preview
 * or the cheque sheet, both drawn beside the list, or prints a receipt.
 */
import { useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { ChequeSheet } from '@/components/cheques/ChequeSheet';
import { type AnchoredMenuItem, Banner, Card, EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { printAccountReceipt } from '@/components/payments/print-account-receipt';
import { SearchField } from '@/components/report';
import { formatCurrency } from '@/lib/money';
import {
  type CustomerStatement,
  filterStatementRows,
  PARTIAL_STATEMENT_WARNING,
  type StatementFilter,
} from '@/lib/receivables/statement';
import { statementBalanceText } from '@/lib/receivables/statement/exports';
import type { Customer } from '@/services/customers';
import type { HistoryTabProps } from '../page/PurchasesTab';
import { useOrderOpener } from '../page/use-order-opener';
import { Line, layout, MenuButton } from '../parts';
import { PeriodPicker } from './PeriodPicker';
import { StatementRowView } from './StatementRowView';

const FILTERS: readonly { value: StatementFilter; label: string }[] = [
  { value: 'all', label: 'Everything' },
  { value: 'sale', label: 'Sales' },
  { value: 'payment', label: 'Payments' },
  { value: 'cheque', label: 'Cheques' },
  { value: 'mobile_money', label: 'Mobile money' },
  { value: 'return', label: 'Returns' },
  { value: 'refund', label: 'Refunds' },
  { value: 'adjustment', label: 'Adjustments' },
];

interface StatementTabProps extends HistoryTabProps {
  customer: Customer;
  exportItems: readonly AnchoredMenuItem[];
}

export function StatementTab({ top, history, storeId, currency, timeZone, customer, exportItems }: StatementTabProps) {
  // Undefined until the history is there. The list then has no data and its empty component
  // decides what to show.
  const { statement } = history;
  const [filter, setFilter] = useState<StatementFilter>('all');
  const [query, setQuery] = useState('');
  // Null keeps the cheque sheet closed. The value is the id of the ledger row that was pressed.
  const [chequeId, setChequeId] = useState<string | null>(null);
  const orders = useOrderOpener(storeId, currency);
  // Without rows there are four cases: entries exist but none matches, the period has no entries,
  // loading failed (nothing is drawn here), or loading still goes on. The header is passed as an
  // element, because a component function written inline would be new on each render and remount
  // the search field, losing the focus while typing. 'handled' lets a link take its first tap
  // while the keyboard is up.
  return (
    <>
      <FlatList
        // The newest first: that is what a customer at the counter asks about.
        data={statement && filterStatementRows(statement.rows, filter, query).reverse()}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        windowSize={5}
        ListHeaderComponent={
          <>
            {top}
            <View style={layout.padded}>
              <View style={layout.row}>
                <View style={[layout.buttons, layout.fill]}>
                  <PeriodPicker period={history.period} timeZone={timeZone} onChange={history.setPeriod} />
                  <FilterSelect label="Show" value={filter} options={FILTERS} onChange={setFilter} />
                </View>
                <MenuButton icon="share-outline" label="Share the statement" items={exportItems} />
              </View>
              {statement?.warnings
                // That one stands below the page's figures.
                .filter((warning) => warning !== PARTIAL_STATEMENT_WARNING)
                .map((warning) => (
                  <Banner key={warning} tone="warning" title={warning} />
                ))}
              {statement && <Totals statement={statement} currency={currency} />}
              <SearchField value={query} onChangeText={setQuery} placeholder="Search order, note or amount" />
            </View>
          </>
        }
        ListEmptyComponent={
          statement ? (
            <EmptyState
              icon="document-text-outline"
              title={statement.rows.length > 0 ? 'No entry matches' : 'Nothing on the account in this period'}
            />
          ) : history.error ? null : (
            <ActivityIndicator accessibilityLabel="Loading the statement" />
          )
        }
        renderItem={({ item }) => (
          <StatementRowView
            row={item}
            currency={currency}
            timeZone={timeZone}
            onOrder={orders.openPreview}
            onCheque={({ id }) => setChequeId(id)}
            onPrint={(creditTx, balanceAfterCents) => printAccountReceipt({ customer, creditTx, balanceAfterCents })}
          />
        )}
      />
      <ChequeSheet chequeId={chequeId} onClose={() => setChequeId(null)} />
      {orders.preview}
    </>
  );
}

/**
 * Opening and closing balances are always shown, with the movements between them. Uncleared
 * cheques stand below Closing because, as their label says, they are not counted yet.
 */
function Totals({ statement, currency }: { statement: CustomerStatement; currency: string }) {
  // Drops the sign, since the movement lines print their own in front; otherwise a payment would
  // show two.
  const money = (cents: number) => formatCurrency(Math.abs(cents), currency);
  // Returns and payments are negated to be drawn as reductions: a paymentsCents of 5000 becomes
  // -5000 and reads "−" followed by the money text for 5000. The others keep the sign they have in
  // the statement.
  const movements = [
    ['Sales', statement.salesCents],
    ['Returns', -statement.returnsCents],
    ['Payments received', -statement.paymentsCents],
    ['Refunds paid', statement.refundsCents],
    ['Account adjustments', statement.adjustmentsCents],
  ] as const;
  // The label doubles as the React key, so the movement labels must differ from one another.
  const line = (label: string, value: string, look: 'small' | 'strong' = 'small') => (
    <View key={label} style={layout.row}>
      <Line look={look} style={layout.fill}>
        {label}
      </Line>
      <Line look={look} tone="neutralStrong" style={styles.figure}>
        {value}
      </Line>
    </View>
  );
  // Movements of zero are skipped. The conditions compare with 0 instead of testing the bare
  // number, because a 0 left by && would be rendered as text outside a Text element, which React
  // Native rejects.
  return (
    <Card style={styles.totals}>
      {line('Opening', statementBalanceText(statement.openingCents, currency))}
      {movements.map(([label, cents]) => cents !== 0 && line(label, `${cents > 0 ? '+' : '−'} ${money(cents)}`))}
      {line('Closing', statementBalanceText(statement.closingCents, currency), 'strong')}
      {statement.pendingChequesCents > 0 &&
        line('Uncleared cheques, not counted yet', money(statement.pendingChequesCents))}
      {statement.pendingUploadCount > 0 && line('Records waiting to sync', String(statement.pendingUploadCount))}
    </Card>
  );
}

/**
 * Digits of equal width keep the amounts aligned from line to line.
 */
const styles = StyleSheet.create({ totals: { gap: 4 }, figure: { fontVariant: ['tabular-nums'] } });
