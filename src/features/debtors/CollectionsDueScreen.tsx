import { useDeferredValue, useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { CrmStatStrip, crmCountStatItem, crmMoneyStatItem } from '@/components/crm';
import { Loaded } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { DebtorPane } from '@/components/debtors/DebtorPane';
import { ListBesideDetail } from '@/components/debtors/ListBesideDetail';
import { MayReadAccounts } from '@/components/debtors/MayReadAccounts';
import { useDebtorsInScope } from '@/components/debtors/use-sales-rep-job';
import { buildReportExportMenuItems } from '@/components/documents';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { ReportScreenLayout } from '@/components/report';
import { summarizeCollections } from '@/lib/receivables/follow-up/collections-due';
import { filterCustomerOutstandingRows } from '@/lib/receivables/follow-up/outstanding';
import { listCollectionsDue } from '@/services/receivables/debtors';
import { useAuthStore } from '@/stores/auth-store';
import { buildDebtorsReportHtml, DEBTORS_TITLE, noDebtorsText } from './debtors-report';

/** Who owes what, since when and for which sales. */
export function CollectionsDueScreen() {
  return (
    <MayReadAccounts title={DEBTORS_TITLE}>
      <Debtors />
    </MayReadAccounts>
  );
}

function Debtors() {
  const { storeId, currencyCode, money } = useOutletMoney();
  const outletName = useAuthStore((auth) => auth.selectedStore?.name);
  const timezone = useStoreTimezone(storeId);
  const paddingBottom = useTabBarSafePadding(16);
  const [search, setSearch] = useState('');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // With the deleted ones, or the total would differ from that of the other lists of debts.
  const debtors = useDebtorsInScope((id, bookScope) =>
    listCollectionsDue(id, new Date(), { bookScope, includeDeleted: true }),
  );

  const loadedCount = debtors.data?.length ?? 0;
  const rows = filterCustomerOutstandingRows(debtors.data ?? [], useDeferredValue(search));
  const { count, dueCents } = summarizeCollections(rows);
  const figures = [
    crmCountStatItem('owing', 'Owing', count),
    { ...crmMoneyStatItem('due', 'Due', dueCents, currencyCode), emphasize: true, flex: 2 },
  ];
  const isReady = debtors.status === 'ready';
  const buildPrintHtml = () => buildDebtorsReportHtml({ outletName, timezone, search, loadedCount, rows, money });

  const list = (
    <ReportScreenLayout
      title={DEBTORS_TITLE}
      subtitle="Age counts from the oldest charge"
      exportMenu={{
        items: isReady
          ? buildReportExportMenuItems({ printTitle: DEBTORS_TITLE, buildPrintHtml, rowCount: count })
          : [],
      }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search name or phone"
      headerExtension={
        <CrmStatStrip
          items={isReady ? figures : figures.map(({ key, label, flex }) => ({ key, label, flex, value: '—' }))}
        />
      }
      scrollable={false}
      bodyStyle={styles.body}
    >
      <Loaded from={debtors} what="the debtors">
        {() => (
          <FlatList
            data={rows}
            extraData={selectedId}
            keyExtractor={(row) => row.customerId}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={{ paddingBottom }}
            ListEmptyComponent={<EmptyState icon="wallet-outline" title={noDebtorsText(loadedCount)} />}
            renderItem={({ item }) => (
              <AvatarListRow
                outstandingRow
                title={item.name}
                subtitle={item.phone ?? undefined}
                trailingValue={money(item.dueCents)}
                trailingMeta={item.ageLabel}
                selected={item.customerId === selectedId}
                onPress={() => setSelectedId(item.customerId)}
              />
            )}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
  return (
    <ListBesideDetail
      list={list}
      label="Debtor"
      detail={selectedId ? <DebtorPane key={selectedId} customerId={selectedId} /> : null}
      emptyText="Select a customer to see what they owe and take a payment."
      onCloseDetail={() => setSelectedId(null)}
    />
  );
}

const styles = StyleSheet.create({ body: { paddingHorizontal: 0 } });
