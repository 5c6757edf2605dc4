import { router, useLocalSearchParams } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { ChequeDetailPanel } from '@/components/cheques/ChequeDetailPanel';
import { Loaded, useLocalData } from '@/components/data';
import { ListBesideDetail } from '@/components/debtors/ListBesideDetail';
import { MayReadAccounts } from '@/components/debtors/MayReadAccounts';
import { useOpenCustomer } from '@/components/debtors/use-open-customer';
import { Card, EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { useMasterDetailSplit } from '@/components/split/MasterDetailShell';
import {
  CHEQUE_FILTER_CHIPS,
  type ChequeFilterId,
  type ChequeListRow,
  chequeFilterChipLabel,
  chequeListStatusLabel,
  chequeRowSubtitle,
  chequeTrailingTone,
  countChequesByFilter,
  filterChequeRows,
} from '@/lib/receivables/cheque-list';
import { sumLines } from '@/lib/receivables/settlement';
import { CHEQUE_LIST_TABLES, listStoreCheques } from '@/services/receivables/cheques/list';
import { useAuthStore } from '@/stores/auth-store';

const TITLE = 'Cheques';

/** Every cheque that the outlet has taken, from the counter to the bank's answer. */
export function ChequesScreen() {
  return (
    <MayReadAccounts title={TITLE}>
      <Cheques />
    </MayReadAccounts>
  );
}

function Cheques() {
  const { storeId, money } = useOutletMoney();
  const isSplit = useMasterDetailSplit();
  const paddingBottom = useTabBarSafePadding(16);
  const params = useLocalSearchParams<{ filter?: string; scope?: string }>();
  const userId = useAuthStore((auth) => auth.user?.id);
  const filter = CHEQUE_FILTER_CHIPS.find(({ id }) => id === params.filter)?.id ?? 'all';
  const setFilter = (id: ChequeFilterId) => router.setParams({ filter: id });
  const isOwn = params.scope === 'own';
  const [search, setSearch] = useState('');
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const cheques = useLocalData(storeId, CHEQUE_LIST_TABLES, () => listStoreCheques(storeId));

  const rows = (cheques.data ?? []).filter((row) => !isOwn || row.recordedById === userId);
  const counts = countChequesByFilter(rows);
  const shown = filterChequeRows(rows, filter, useDeferredValue(search));
  const selected = rows.find((row) => row.id === selectedId);
  const chips = CHEQUE_FILTER_CHIPS.map((chip) => (
    <FilterChip
      key={chip.id}
      label={chequeFilterChipLabel(chip, counts)}
      selected={chip.id === filter}
      onPress={() => setFilter(chip.id)}
    />
  ));

  const list = (
    <ReportScreenLayout
      title={TITLE}
      subtitle={
        cheques.data
          ? `${money(sumLines(filterChequeRows(rows, 'open')))} not cleared yet${isOwn ? ', taken by you' : ''}`
          : ' '
      }
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search customer or cheque number"
      headerExtension={
        isSplit ? (
          <View style={[styles.chips, styles.wrapped]}>{chips}</View>
        ) : (
          <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>{chips}</HorizontalCarouselScrollView>
        )
      }
      scrollable={false}
      bodyStyle={styles.body}
    >
      <Loaded from={cheques} what="the cheques">
        {() => (
          <FlatList
            data={shown}
            extraData={selectedId}
            keyExtractor={(row) => row.id}
            keyboardShouldPersistTaps="handled"
            contentContainerStyle={{ paddingBottom }}
            ListEmptyComponent={
              <EmptyState
                icon="document-text-outline"
                title={rows.length > 0 ? 'No matching cheques' : 'No cheques yet'}
                description={
                  rows.length > 0 ? undefined : 'A cheque taken at the till or as a payment on account shows here.'
                }
              />
            }
            renderItem={({ item }) => (
              <AvatarListRow
                title={item.customerName}
                subtitle={chequeRowSubtitle(item)}
                trailingValue={money(item.amountCents)}
                trailingValueBadge={chequeListStatusLabel(item.status)}
                trailingValueBadgeTone={chequeTrailingTone(item.status)}
                selected={item.id === selectedId}
                onPress={() => setSelectedId(item.id)}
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
      label="Cheque"
      detail={selected ? <Detail key={selected.id} cheque={selected} onLeave={() => setSelectedId(null)} /> : null}
      emptyText="Select a cheque to see details and next steps."
      onCloseDetail={() => setSelectedId(null)}
    />
  );
}

function Detail({ cheque, onLeave }: { cheque: ChequeListRow; onLeave(): void }) {
  const paddingBottom = useTabBarSafePadding(16);
  const openCustomer = useOpenCustomer(cheque.customerId);
  return (
    <ScrollView contentContainerStyle={[styles.detail, { paddingBottom }]}>
      <Card>
        <ChequeDetailPanel cheque={cheque} onOpenCustomer={openCustomer} onDeleted={onLeave} />
      </Card>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', gap: 8 },
  wrapped: { flexWrap: 'wrap' },
  body: { paddingHorizontal: 0 },
  detail: { width: '100%', maxWidth: 640, alignSelf: 'center', padding: 16 },
});
