/*
 * Reads one customer's payment account for the current outlet and draws it as a scrolling card: a
 * head with the balance, the action buttons and the cheques, then one row per debt line. The pane
 * itself holds a single piece of state, the customer who is paying. The head's button sets it, the
 * payment form takes it as its customer, and closing the form clears it again. Amounts stay in
 * cents until `money` from the outlet's hook turns them into text.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { OutstandingChequeControls } from '@/components/cheques/OutstandingChequeControls';
import { Loaded, useLocalData } from '@/components/data';
import { Button, KIT_RADIUS } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { RecordCustomerPayment } from '@/components/payments/RecordCustomerPayment';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import {
  AWAITING_CHEQUE_LINE_LABEL,
  type CustomerDebtLine,
  paidLaterNote,
  UNFINISHED_LINE_LABEL,
} from '@/lib/receivables/debt-lines';
import { debtLineTitle } from '@/lib/sales/allocation/breakdown-text';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables';
import { type PaymentAccount, readPaymentAccount } from '@/services/receivables/debtors';
import { useThemeColor } from '@/theme/theme-store';
import { useOpenCustomer } from './use-open-customer';

/** What one customer owes and for which sales, with the ways to settle it. */
export function DebtorPane({ customerId }: { customerId: string }) {
  const { storeId } = useOutletMoney();
  const colors = useThemeColor();
  // The margin goes on the list's content rather than on the list, so the last debt can be
  // scrolled clear of the tab bar.
  const marginBottom = useTabBarSafePadding(16);
  // Null keeps the payment form without a customer. The form stands outside `Loaded`, so it
  // doesn't depend on what the account's read is showing at that moment.
  const [payerId, setPayerId] = useState<string | null>(null);
  // Both ids are in the key, because the same customer can owe different amounts at another
  // outlet.
  const read = useLocalData(`${storeId} ${customerId}`, PAYMENT_WRITE_TABLES, () =>
    readPaymentAccount(storeId, customerId),
  );
  return (
    <>
      <Loaded from={read} what="this customer">
        {(account) => (
          <FlatList
            keyboardShouldPersistTaps="handled"
            style={styles.list}
            data={account.debts.lines}
            keyExtractor={(line) => line.lineKey}
            contentContainerStyle={[
              styles.page,
              { marginBottom, backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
            ]}
            ListHeaderComponent={<AccountHead account={account} onRecordPayment={() => setPayerId(customerId)} />}
            renderItem={({ item }) => <DebtLine line={item} />}
          />
        )}
      </Loaded>
      <RecordCustomerPayment customerId={payerId} customerName={read.data?.name} onClose={() => setPayerId(null)} />
    </>
  );
}

function AccountHead({ account, onRecordPayment }: { account: PaymentAccount; onRecordPayment(): void }) {
  const colors = useThemeColor();
  // The label carries the sign and the figure never does: a balance of -2500 reads "Store credit"
  // with the text for 2500, while 2500 and 0 both read "Due".
  const { money } = useOutletMoney();
  const { can } = usePermission();
  // Undefined when the customer's page can't be opened, and then the button is left out instead of
  // being disabled.
  const openCustomer = useOpenCustomer(account.id);
  return (
    <View style={styles.head}>
      <View>
        <AppText role="heading" aria-level={2} variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
          {account.name}
        </AppText>
        <Note>{account.phone}</Note>
      </View>
      <FigureRow
        isMain
        label={account.balanceCents < 0 ? 'Store credit' : 'Due'}
        figure={money(Math.abs(account.balanceCents))}
      />
      <Note>{paidLaterNote(account.debts, account.balanceCents, money)}</Note>
      <View style={styles.buttons}>
        {can('payments', 'process') ? (
          <Button title="Record payment" onPress={onRecordPayment} style={styles.grown} />
        ) : null}
        {openCustomer ? (
          <Button variant="outline" title="Open customer" onPress={openCustomer} style={styles.grown} />
        ) : null}
      </View>
      <OutstandingChequeControls cheques={account.cheques} />
      {account.debts.lines.length > 0 ? (
        <SectionHeading inCard level={3}>
          Open debts
        </SectionHeading>
      ) : null}
    </View>
  );
}

function DebtLine({ line }: { line: CustomerDebtLine }) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  // With 4000 remaining of 10000 the row shows 4000 and the note below says "of" 10000. When
  // nothing has been paid the two are equal, this is false, and the filter below drops it.
  const part = line.remainingCents < line.totalCents && `of ${money(line.totalCents)}`;
  // Joined to `part` with a dot when both apply. A line that awaits a cheque shows its own label
  // instead of either, and a line with neither passes null to the note, not an empty string.
  const standing = line.isPaidLast && UNFINISHED_LINE_LABEL;
  return (
    <View style={[styles.line, { borderTopColor: colors.surfaceBorder }]}>
      <FigureRow label={debtLineTitle(line)} figure={money(line.remainingCents)} />
      <View style={styles.under}>
        <Note>
          {line.kind === 'awaiting_cheque'
            ? AWAITING_CHEQUE_LINE_LABEL
            : [part, standing].filter(Boolean).join(' · ') || null}
        </Note>
      </View>
    </View>
  );
}

/**
 * `page` styles the content container, so the card's border surrounds the head and the lines
 * together and scrolls with them.
 */
const styles = StyleSheet.create({
  list: { width: '100%', maxWidth: 760, alignSelf: 'center', paddingHorizontal: 16 },
  page: { marginTop: 16, padding: 16, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  head: { gap: 16, paddingBottom: 8 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  grown: { flexGrow: 1 },
  line: { paddingVertical: 8, borderTopWidth: 1 },
  under: { alignItems: 'flex-end' },
});
