/*
 * Lists the debtors whom the viewer may see, narrowed by a search on this screen, and hands the
 * chosen customer's id to the caller. The rows are read once for the scope, and typing filters
 * what has already been read. Both the list and the totals in the subtitle are made from the
 * filtered rows.
 */
import { useState } from 'react';
import { FlatList } from 'react-native';
import { Loaded } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { ReportScreenLayout } from '@/components/report';
import {
  filterCustomerOutstandingRows,
  summarizeCustomerOutstandingRows,
} from '@/lib/receivables/follow-up/outstanding';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { DebtorRow } from './Debtors';
import { useDebtorsInScope } from './use-sales-rep-job';

interface OutletDebtorsScreenProps {
  onSelectCustomer(customerId: string): void;
  onDismiss?(): void;
}

/** Finds the customer who has come to pay. */
export function OutletDebtorsScreen({ onSelectCustomer, onDismiss }: OutletDebtorsScreenProps) {
  const { money } = useOutletMoney();
  const [search, setSearch] = useState('');
  const debtors = useDebtorsInScope(listCustomerOutstandingRows);
  // Until the rows are there this filters an empty list, so the lines below need no separate case
  // for loading.
  const shown = filterCustomerOutstandingRows(debtors.data ?? [], search);
  // Counts only what the search leaves: if it narrows ten debtors to two, the subtitle gives those
  // two and their sum. It stays blank until the read is ready, so a zero isn't mistaken for an
  // answer.
  const { count, dueCents } = summarizeCustomerOutstandingRows(shown);
  return (
    <ReportScreenLayout
      title="What everyone owes"
      subtitle={debtors.status === 'ready' ? `${count} customers · ${money(dueCents)} total Due` : ' '}
      onBack={onDismiss}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search name or phone"
      scrollable={false}
    >
      <Loaded from={debtors} what="the debtors">
        {() => (
          <FlatList
            data={shown}
            keyExtractor={(row) => row.customerId}
            keyboardShouldPersistTaps="handled"
            ListEmptyComponent={
              <EmptyState icon="checkmark-done-outline" title="No customers with outstanding Due in your scope." />
            }
            renderItem={({ item }) => <DebtorRow debtor={item} onPress={onSelectCustomer} />}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}
