import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CrmListDivider, CrmStatStrip } from '@/components/crm';
import { AddCustomerModal } from '@/components/customers';
import { Loaded } from '@/components/data';
import { visitCustomer } from '@/components/field';
import { type AnchoredMenuItem, Banner, EmptyState } from '@/components/kit';
import { useTabScreenHeight } from '@/components/navigation/tab-bar-clearance';
import { showErrorToast } from '@/components/overlays/toast';
import { type PageHeaderAction, ReportScreenLayout } from '@/components/report';
import { DetailFrame, MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { buildCustomerDetailHref } from '@/lib/customers/detail-route';
import { CUSTOMER_UNCLAIMED_BADGE } from '@/lib/customers/owner-book';
import {
  type OwnerBookSelection,
  ownerBookSelectionFromBookParam,
  toggleOwnerBookScopeSelection,
  UNCLAIMED_SCOPE_KEY,
} from '@/lib/customers/owner-book-filters';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { parseFieldHubAction } from '@/lib/field/action-gate';
import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';
import type { BalanceSummary } from '@/lib/receivables/customer-due';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { enqueueSecurityAuditEvent } from '@/services/access/security-audit-queue';
import { type CreditFilter, type Customer, customerService } from '@/services/customers';
import { reportExportService } from '@/services/documents';
import { useAuthStore } from '@/stores/auth-store';
import { CustomerImportWizard } from '../import/CustomerImportWizard';
import { CustomerDetailBody } from '../page/CustomerDetailBody';
import { Chips, layout, TextLink } from '../parts';
import { CustomerRow } from './CustomerRow';
import { listScopeOf, type OwnerBook, useCustomerOwnerBook, useDirectory } from './use-directory';

const FILTERS = [
  ['all', 'All'],
  ['with_credit', 'Owing'],
  ['no_credit', 'Not owing'],
] as const;

/** Beside the list, “Record payment” stands at the foot of a window of this height. */
const SPLIT_MIN_HEIGHT = 560;

export const CustomerLookupScreen = () => <CustomersDirectory purpose="lookup" />;

export function CustomersDirectory({ purpose }: { purpose?: 'lookup' }) {
  const outlet = useAuthStore((state) => state.selectedStore);
  const userId = useAuthStore((state) => state.user?.id ?? '');
  const { can, loading } = usePermission();
  const book = useCustomerOwnerBook(outlet?.id ?? '', userId);
  const mayRead = outlet && can('customers', 'read');
  if (mayRead && book.data)
    return (
      <Directory
        storeId={outlet.id}
        currencyCode={outlet.currency_code || 'GHS'}
        {...{ userId, purpose }}
        book={book.data}
      />
    );
  return (
    <ReportScreenLayout title="Customers" scrollable={false}>
      {mayRead ? (
        <Loaded from={book} what="the customers">
          {() => null}
        </Loaded>
      ) : loading ? null : (
        <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the customers." />
      )}
    </ReportScreenLayout>
  );
}

function summaryItems({ owingCount, dueCents, creditCents }: BalanceSummary, currencyCode: string) {
  const money = (cents: number) => ({
    value: formatCurrency(cents, currencyCode),
    compactValue: formatCurrencyStatShorthand(cents, currencyCode),
    muted: cents === 0,
  });
  return [
    { key: 'due', label: 'Due', ...money(dueCents), emphasize: true, flex: 2 },
    { key: 'owing', label: 'Owing', value: String(owingCount), muted: owingCount === 0, flex: 1 },
    { key: 'credit', label: 'Store credit', ...money(creditCents), flex: 1.75 },
  ];
}

interface DirectoryProps {
  storeId: string;
  userId: string;
  currencyCode: string;
  book: OwnerBook;
  purpose?: 'lookup';
}

function Directory({ storeId, userId, currencyCode, book, purpose }: DirectoryProps) {
  const { can } = usePermission();
  const params = useLocalSearchParams<{ book?: string; action?: string }>();
  const isWide = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const isHigh = useTabScreenHeight() >= SPLIT_MIN_HEIGHT;
  const isSplit = isWide && isHigh;
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<CreditFilter>('all');
  const [selection, setSelection] = useState<OwnerBookSelection>(ownerBookSelectionFromBookParam(params.book));
  const [sheet, setSheet] = useState<'add' | 'import' | null>(null);
  const scope = listScopeOf(book, selection, userId);
  const { page, isCurrent, hasFailed, retry, switchedOffCount, loadMore } = useDirectory(storeId, query, filter, scope);

  const openRow = useOpenRow({
    first: page?.customers.find((customer) => !isWalkInCustomer(customer))?.id,
    isSplit,
    search: isCurrent
      ? {
          text: `${filter === 'all' ? '' : filter}${query}`,
          finds: (id) => page?.customers.some((customer) => customer.id === id) === true,
        }
      : null,
  });

  useEffect(() => setSelection(ownerBookSelectionFromBookParam(params.book)), [params.book]);
  useEffect(() => {
    customerService.getOrCreateDefaultCustomer(storeId).catch((error) => {
      console.warn('[CustomersScreen] Walk-in check deferred while the device is catching up', error);
    });
  }, [storeId]);

  const open = (id: string) => (isSplit ? openRow.open(id) : router.push(buildCustomerDetailHref(id, { purpose })));
  // Wide, a row shows the account, unless the rep came to pick a shop.
  const action = parseFieldHubAction(params.action);
  const picksShop = purpose !== 'lookup' && book.isSalesRep && (!isWide || action !== null);
  const visit = ({ id, name, is_default }: Customer) =>
    void visitCustomer({ customerId: id, customerName: name, isDefault: is_default, action });
  const exportList = () =>
    customerService
      .exportCustomersCsv(storeId, scope)
      .then((content) => reportExportService.exportCsv({ fileName: 'customers.csv', content }))
      .then(() => enqueueSecurityAuditEvent({ action: 'customers_export', entityType: 'store', entityId: storeId }))
      .catch((error) => showErrorToast(messageOr(error, 'Could not export the customers')));

  const mayAdd = can('customers', 'create');
  const offered = switchedOffCount > 0 || filter === 'switched_off_owing';
  const switchedOff = ['switched_off_owing', `Switched off (${switchedOffCount})`] as const;
  const scopes = [
    ...book.chips.map(({ key, label }) => [key, label] as const),
    [UNCLAIMED_SCOPE_KEY, CUSTOMER_UNCLAIMED_BADGE] as const,
  ];
  const isNarrowed = query.trim() !== '' || filter !== 'all' || selection.kind !== 'all';
  const showAll = () => {
    setQuery('');
    setFilter('all');
    setSelection({ kind: 'all' });
  };

  const actions: PageHeaderAction[] = [];
  if (can('customers', 'import'))
    actions.push({ key: 'import', label: 'Import CSV', icon: 'push-outline', onPress: () => setSheet('import') });
  if (mayAdd)
    actions.push({
      key: 'add',
      label: 'Add customer',
      icon: 'person-add-outline',
      // Beside a customer the next step is one of theirs.
      primary: !isSplit,
      onPress: () => setSheet('add'),
    });
  const exports: AnchoredMenuItem[] = can('reports', 'export')
    ? [{ key: 'export', label: 'Export CSV', icon: 'download-outline', onPress: exportList }]
    : [];
  const summary = page && <CrmStatStrip items={summaryItems(page.balanceSummary, currencyCode)} />;

  const master = (
    <MasterList
      data={page?.customers}
      extraData={openRow.id}
      keyExtractor={({ id }) => id}
      windowSize={5}
      onEndReached={loadMore}
      ItemSeparatorComponent={CrmListDivider}
      ListHeaderComponent={isSplit ? null : summary}
      ListEmptyComponent={
        page ? (
          <EmptyState
            icon="people-outline"
            title={isNarrowed ? 'No customer matches' : 'No customers yet'}
            actionLabel={isNarrowed ? 'Show all' : mayAdd ? 'Add a customer' : undefined}
            onAction={isNarrowed ? showAll : () => setSheet('add')}
          />
        ) : hasFailed ? null : (
          <ActivityIndicator accessibilityLabel="Loading the customers" style={layout.padded} />
        )
      }
      renderItem={({ item }) => (
        <CustomerRow
          customer={item}
          currencyCode={currencyCode}
          isCovered={book.coveredCustomerIds.has(item.id)}
          selected={isSplit && item.id === openRow.id}
          onOpen={open}
          onVisit={picksShop ? visit : undefined}
        />
      )}
    />
  );

  return (
    <>
      <ReportScreenLayout
        title="Customers"
        subtitle={
          picksShop
            ? 'Tap a customer to begin a visit'
            : page
              ? `${formatCount(page.totalCount)} ${isNarrowed ? 'found' : 'in all'}`
              : ' '
        }
        actions={actions}
        exportMenu={{ items: exports }}
        searchQuery={query}
        onSearchChange={setQuery}
        searchPlaceholder="Search name, phone or town"
        headerExtension={
          <Chips<string>
            options={[...FILTERS, ...(offered ? [switchedOff] : []), ...scopes]}
            isSelected={(key) => key === filter || (selection.kind === 'scopes' && selection.keys.includes(key))}
            onPress={(key) => {
              const chosen = [...FILTERS, switchedOff].find(([filterKey]) => filterKey === key);
              if (chosen) setFilter(chosen[0]);
              else setSelection(toggleOwnerBookScopeSelection(selection, key));
            }}
          />
        }
        banner={
          hasFailed ? (
            <Banner tone="danger" title="Failed to load customers">
              <TextLink label="Try again" onPress={retry} />
            </Banner>
          ) : null
        }
        scrollable={false}
        bodyStyle={layout.stack}
      >
        {isSplit ? summary : null}
        <MasterDetailShell
          {...PATTERN_B}
          framed
          master={master}
          hasSelection={isSplit && openRow.id !== null}
          collapseWhenEmpty={!isSplit}
          detail={
            openRow.id && (
              <DetailFrame key={openRow.id}>
                <CustomerDetailBody
                  customerId={openRow.id}
                  embedded
                  hideNewOrder={purpose === 'lookup'}
                  onLeave={openRow.close}
                />
              </DetailFrame>
            )
          }
          emptyDetail={
            <EmptyState
              icon="people-outline"
              title="Select a customer"
              description="Choose a row to view account details, credit, and purchase history."
            />
          }
        />
      </ReportScreenLayout>
      {sheet === 'import' && (
        <CustomerImportWizard
          storeId={storeId}
          actorUserId={userId}
          onClose={() => setSheet(null)}
          onViewUnclaimed={() => {
            setSheet(null);
            showAll();
            setSelection({ kind: 'scopes', keys: [UNCLAIMED_SCOPE_KEY] });
          }}
        />
      )}
      <AddCustomerModal
        visible={sheet === 'add'}
        storeId={storeId}
        searchedFor={query}
        onClose={() => setSheet(null)}
        onSuccess={({ id }) => {
          setSheet(null);
          open(id);
        }}
      />
    </>
  );
}
