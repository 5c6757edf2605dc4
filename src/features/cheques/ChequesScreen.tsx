import { router, useLocalSearchParams } from 'expo-router';
import { useDeferredValue, useState } from 'react';
import { StyleSheet } from 'react-native';
import { ChequeDetailPanel } from '@/components/cheques/ChequeDetailPanel';
import { CrmListDivider, rowMoney } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { MayReadAccounts } from '@/components/debtors/MayReadAccounts';
import { useOpenCustomer } from '@/components/debtors/use-open-customer';
import { EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { DetailCard, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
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
  const { storeId, money, currencyCode } = useOutletMoney();
  const today = useBusinessToday(useStoreTimezone(storeId));
  const params = useLocalSearchParams<{ filter?: string; scope?: string }>();
  const userId = useAuthStore((auth) => auth.user?.id);
  const filter = CHEQUE_FILTER_CHIPS.find(({ id }) => id === params.filter)?.id ?? 'all';
  const setFilter = (id: ChequeFilterId) => router.setParams({ filter: id });
  const isOwn = params.scope === 'own';
  const [search, setSearch] = useState('');
  const cheques = useLocalData(storeId, CHEQUE_LIST_TABLES, () => listStoreCheques(storeId));

  const rows = (cheques.data ?? []).filter((row) => !isOwn || row.recordedById === userId);
  const counts = countChequesByFilter(rows, today);
  const searched = useDeferredValue(search);
  const shown = filterChequeRows(rows, filter, today, searched);
  const openRow = useOpenRow({
    first: shown[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => rows.some((row) => row.id === id),
    search: { text: `${filter === 'all' ? '' : filter}${searched}`, finds: (id) => shown.some((row) => row.id === id) },
  });
  const selected = rows.find((row) => row.id === openRow.id);
  const chips = CHEQUE_FILTER_CHIPS.map((chip) => (
    <FilterChip
      key={chip.id}
      label={chequeFilterChipLabel(chip, counts)}
      selected={chip.id === filter}
      onPress={() => setFilter(chip.id)}
    />
  ));

  const list = (
    <MasterList
      data={shown}
      extraData={selected}
      keyExtractor={(row) => row.id}
      ItemSeparatorComponent={CrmListDivider}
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
          variant="inset"
          title={item.customerName}
          subtitle={chequeRowSubtitle(item)}
          subtitleWraps
          {...rowMoney(item.amountCents, currencyCode)}
          trailingValueBadge={chequeListStatusLabel(item.status)}
          trailingValueBadgeTone={chequeTrailingTone(item.status)}
          selected={item === selected}
          onPress={() => openRow.open(item.id)}
        />
      )}
    />
  );
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={
        cheques.data
          ? `${money(sumLines(filterChequeRows(rows, 'open', today)))} not cleared yet${isOwn ? ', taken by you' : ''}`
          : ' '
      }
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search customer or cheque number"
      headerExtension={
        <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>{chips}</HorizontalCarouselScrollView>
      }
      scrollable={false}
    >
      <Loaded from={cheques} what="the cheques">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={list}
            hasSelection={Boolean(selected)}
            detail={selected && <Detail key={selected.id} cheque={selected} onLeave={openRow.close} />}
            emptyDetail={<EmptyState icon="reader-outline" title="Select a cheque to see details and next steps." />}
            page={{ title: 'Cheque', onClose: openRow.close }}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

function Detail({ cheque, onLeave }: { cheque: ChequeListRow; onLeave(): void }) {
  const openCustomer = useOpenCustomer(cheque.customerId);
  return (
    <DetailCard>
      <ChequeDetailPanel cheque={cheque} onOpenCustomer={openCustomer} onDeleted={onLeave} />
    </DetailCard>
  );
}

const styles = StyleSheet.create({ chips: { flexDirection: 'row', gap: 8 } });
