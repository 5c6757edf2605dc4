/*
 * Lists the customers who owe the outlet, with a search, the sum due and the chosen customer's
 * account. The debtors are loaded once for the scope, and the search narrows them on the device.
 * The same narrowed rows feed the list, the count and sum in the header, the CSV and the printed
 * report, so these agree with each other. The access check wraps the inner component, so loading
 * starts only once MayReadAccounts renders it.
 */
import { type ComponentProps, useDeferredValue, useState } from 'react';
import { CrmListDivider } from '@/components/crm';
import { Loaded } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { DebtorFigures, DebtorRow, DebtorsAndAccount } from '@/components/debtors/Debtors';
import { MayReadAccounts } from '@/components/debtors/MayReadAccounts';
import { useDebtorsInScope } from '@/components/debtors/use-sales-rep-job';
import { buildReportExportMenuItems } from '@/components/documents';
import { EmptyState } from '@/components/kit';
import { useDueNotes } from '@/components/payments';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { ReportScreenLayout } from '@/components/report';
import { PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { summarizeCollections } from '@/lib/receivables/follow-up/collections-due';
import { filterCustomerOutstandingRows } from '@/lib/receivables/follow-up/outstanding';
import { listCollectionsDue } from '@/services/receivables/debtors';
import { useAuthStore } from '@/stores/auth-store';
import {
  buildDebtorsReportHtml,
  DEBTORS_TITLE,
  noDebtorsText,
  oldestUnpaidText,
  saveDebtorsCsv,
} from './debtors-report';

/** Who owes what, since when and for which sales. */
export function CollectionsDueScreen() {
  return (
    <MayReadAccounts title={DEBTORS_TITLE}>
      <Debtors />
    </MayReadAccounts>
  );
}

/**
 * A component of its own because useDueNotes is a hook: it can't be called from the list's
 * renderItem, but it can be called once in each row's component.
 */
function DebtorToVisit(row: ComponentProps<typeof DebtorRow>) {
  return <DebtorRow {...row} notes={useDueNotes(row.debtor.customerId, row.debtor.dueCents)} />;
}

function Debtors() {
  const { storeId, money } = useOutletMoney();
  const outletName = useAuthStore((auth) => auth.selectedStore?.name);
  const timezone = useStoreTimezone(storeId);
  // The outlet's business day, not the phone's. It decides whether a row's oldest unpaid day is
  // written with its year.
  const today = useBusinessToday(timezone);
  const [search, setSearch] = useState('');
  // With the deleted ones, or the total would differ from that of the other lists of debts.
  const debtors = useDebtorsInScope((id, bookScope) =>
    listCollectionsDue(id, new Date(), { bookScope, includeDeleted: true }),
  );

  // Counted before the search. It tells "nobody owes" (0 loaded) from "no match" (some loaded, no
  // rows left).
  const loadedCount = debtors.data?.length ?? 0;
  // The field shows each keystroke at once, while filtering follows when React has time. A long
  // list therefore doesn't hold up typing.
  const searched = useDeferredValue(search);
  const rows = filterCustomerOutstandingRows(debtors.data ?? [], searched);
  // Taken from the filtered rows: with two of ten debtors matching, the header shows 2 and the sum
  // those two owe.
  const { count, dueCents } = summarizeCollections(rows);
  // Gets the first row as its starting choice, and a way to ask whether a customer is still among
  // the rows. Both use the deferred text, as the rows do, so the answer is about the list on
  // screen.
  const openRow = useOpenRow({
    first: rows[0]?.customerId,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    search: { text: searched, finds: (id) => rows.some((row) => row.customerId === id) },
  });
  // Until then the export menu is empty and the count is null rather than 0, which would say that
  // nobody owes while the debts are still loading.
  const isReady = debtors.status === 'ready';
  const buildPrintHtml = () => buildDebtorsReportHtml({ outletName, timezone, search, loadedCount, rows, money });

  // The open row isn't part of the data, so extraData has to carry it. Otherwise a tap could
  // change the selection without the rows being drawn again to show it.
  const list = (
    <MasterList
      data={rows}
      extraData={openRow.id}
      keyExtractor={(row) => row.customerId}
      ItemSeparatorComponent={CrmListDivider}
      ListEmptyComponent={<EmptyState icon="wallet-outline" title={noDebtorsText(loadedCount)} />}
      renderItem={({ item }) => (
        <DebtorToVisit
          debtor={item}
          since={oldestUnpaidText(item.oldestUnpaidAt, timezone, today)}
          selected={item.customerId === openRow.id}
          onPress={openRow.open}
        />
      )}
    />
  );
  // The CSV entry gets no handler when there are no rows, while the print entry still gets its
  // HTML, which can say why the list is empty. Loaded decides whether the list may be seen; its
  // value isn't needed, as the list was already built from the same reading.
  return (
    <ReportScreenLayout
      title={DEBTORS_TITLE}
      subtitle="Who owes, and since when"
      exportMenu={{
        items: isReady
          ? buildReportExportMenuItems({
              printTitle: DEBTORS_TITLE,
              buildPrintHtml,
              rowCount: count,
              onExportCsv: count > 0 ? () => void saveDebtorsCsv(rows) : undefined,
            })
          : [],
      }}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search name or phone"
      headerExtension={<DebtorFigures count={isReady ? count : null} dueCents={dueCents} />}
      scrollable={false}
    >
      <Loaded from={debtors} what="the debtors">
        {() => <DebtorsAndAccount list={list} openRow={openRow} />}
      </Loaded>
    </ReportScreenLayout>
  );
}
