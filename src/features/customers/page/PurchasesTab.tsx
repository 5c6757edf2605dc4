import { type ReactNode, useState } from 'react';
import { ActivityIndicator, FlatList, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { EmptyState, StatusBadge } from '@/components/kit';
import { SearchField } from '@/components/report';
import {
  type CustomerPurchaseRow,
  customerPurchaseStatusTone,
  customerPurchasesDueCheck,
  filterCustomerPurchases,
} from '@/lib/customers/purchases';
import { formatCurrency } from '@/lib/money';
import { customerDueCents } from '@/lib/receivables/customer-due';
import { statementDateText } from '@/lib/receivables/statement';
import { useThemeColor } from '@/theme/theme-store';
import { Line, layout } from '../parts';
import type { AccountHistory } from './use-account-history';
import { useOrderOpener } from './use-order-opener';

export interface HistoryTabProps {
  /** Scrolls with the rows. */
  top: ReactNode;
  history: AccountHistory;
  storeId: string;
  currency: string;
  timeZone: string;
}

function dueText(purchases: readonly CustomerPurchaseRow[], balanceCents: number, currency: string): string | null {
  const check = customerPurchasesDueCheck(purchases, customerDueCents(balanceCents));
  const money = (cents: number) => formatCurrency(Math.abs(cents), currency);
  if (check.unknownOrderCount > 0) return 'Some payments are still downloading to this till.';
  if (check.differenceCents === 0)
    return check.ordersDueCents > 0 ? `${money(check.ordersDueCents)} is due on these orders.` : null;
  const rest =
    check.differenceCents > 0 ? 'more is owed from before or outside them' : 'of it is set off by money on the account';
  return `${money(check.ordersDueCents)} is due on these orders; ${money(check.differenceCents)} ${rest}.`;
}

export function PurchasesTab({
  top,
  history,
  storeId,
  currency,
  timeZone,
  balanceCents,
}: HistoryTabProps & { balanceCents: number }) {
  const colors = useThemeColor();
  const [query, setQuery] = useState('');
  const orders = useOrderOpener(storeId, currency);
  const { purchases } = history;
  const due = purchases && dueText(purchases, balanceCents, currency);
  const money = (cents: number | null) => formatCurrency(cents, currency);
  return (
    <>
      <FlatList
        data={purchases && filterCustomerPurchases(purchases, query)}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        windowSize={5}
        ListHeaderComponent={
          <>
            {top}
            <View style={layout.padded}>
              <SearchField value={query} onChangeText={setQuery} placeholder="Search order, item or amount" />
              {due && <Line look="small">{due}</Line>}
            </View>
          </>
        }
        ListEmptyComponent={
          purchases ? (
            <EmptyState
              icon="receipt-outline"
              title={purchases.length > 0 ? 'No purchase matches' : 'No purchases yet'}
            />
          ) : history.error ? null : (
            <ActivityIndicator accessibilityLabel="Loading the purchases" />
          )
        }
        renderItem={({ item: row }) => (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={`Open timeline ${row.receiptCode}`}
            onPress={() => orders.openTimeline(row.id)}
            style={[layout.listRow, layout.row, { borderColor: colors.surfaceBorder }]}
          >
            <View style={layout.fill}>
              <Line look="strong">{row.receiptCode}</Line>
              <Line numberOfLines={2}>{row.itemSummary}</Line>
              <Line look="small">{`${statementDateText(row.placedAt, 'minute', timeZone)} · ${row.paymentMethodLabel}`}</Line>
              {Boolean(row.dueCents) && (
                <Line
                  look="small"
                  tone="warningStrong"
                >{`Paid ${money(row.paidCents)} · Due ${money(row.dueCents)}`}</Line>
              )}
              {row.unsuppliedPaidCents > 0 && (
                <Line
                  look="small"
                  tone="warningStrong"
                >{`${money(row.unsuppliedPaidCents)} was paid${row.unsuppliedOnAccountCents > 0 ? ` and ${money(row.unsuppliedOnAccountCents)} is due` : ''} for goods that weren't supplied`}</Line>
              )}
            </View>
            <View style={layout.trailing}>
              <Line look="strong">{money(row.totalCents)}</Line>
              <StatusBadge label={row.statusLabel} tone={customerPurchaseStatusTone(row.statusLabel)} />
            </View>
          </Pressable>
        )}
      />
      {orders.preview}
    </>
  );
}
