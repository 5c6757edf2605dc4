/*
 * Shows one customer, either as a page of its own or in the directory's pane. CustomerDetailBody
 * checks the permission and loads the customer; a loaded object goes on to Page, while a string
 * says why there is nothing to show. Page gathers the account history, the exports and the
 * permitted actions, then spreads them over the summary, the tabs and the menu. One sheet value
 * decides which dialog is open, and the actions open dialogs by setting it.
 */
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Pressable } from '@/components/base/Pressable';
import { CrmStatStrip } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { Banner, Button, EmptyState } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { UnfinishedOrders } from '@/components/payments';
import { RecordCustomerPayment } from '@/components/payments/RecordCustomerPayment';
import { HorizontalCarouselScrollView } from '@/components/report/HorizontalCarouselScrollView';
import type { CustomerDetailTab } from '@/lib/customers/detail-route';
import { getCustomerDisplayName } from '@/lib/customers/party';
import { outletContact } from '@/lib/receipts/sale-receipt';
import { PARTIAL_STATEMENT_WARNING } from '@/lib/receivables/statement';
import { survivorOf } from '@/services/customers/move-rows';
import { CUSTOMER_PAGE_TABLES, type CustomerPage, loadCustomerPage } from '@/services/customers/page';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { Line, layout, MenuButton, TextLink } from '../parts';
import { StatementTab } from '../statement/StatementTab';
import { statementExportItems } from '../statement/statement-exports';
import { DeleteCustomerSheet, RecommendDeleteSheet } from './DeleteSheets';
import { DetailsTab } from './DetailsTab';
import { EditCustomerSheet } from './EditCustomerSheet';
import { PurchasesTab } from './PurchasesTab';
import { customerProfileStatItems, formatCustomerDetailMeta } from './page-texts';
import { hasAccountHistory, useAccountHistory } from './use-account-history';
import { type PageSheet, useCustomerActions } from './use-customer-actions';

/**
 * The keys are the values of CustomerDetailTab used by the route and by Page. The statement's key
 * is 'credit', so the label can't be used to look a tab up.
 */
const TABS = [
  ['details', 'Details'],
  ['credit', 'Statement'],
  ['purchases', 'Purchases'],
] as const;

/**
 * Keyed by the strings that the read can give in place of a page.
 */
const NOT_SHOWN = {
  denied: 'This customer belongs to another Sales Rep. Ask a manager to cover or transfer them.',
  'not-found': 'Customer not found',
};

/**
 * Measured on the page itself and not on the window. From this width on, the figures stand in one
 * strip and the buttons keep their natural width.
 */
const ONE_STRIP_WIDTH = 560;
/** In a lower window the summary scrolls away with the tab, whose rows need the room. */
const STANDING_SUMMARY_HEIGHT = 760;

/**
 * initialTab and openPayment give Page its first state when it mounts; changing them later has no
 * effect on a mounted page. Passing onPaid also tells the payment dialog that the user leaves
 * afterwards.
 */
interface CustomerDetailProps {
  customerId: string;
  /** In the directory's pane. */
  embedded?: boolean;
  initialTab?: CustomerDetailTab;
  openPayment?: boolean;
  hideNewOrder?: boolean;
  onPaid?(): void;
  onLeave(): void;
}

export function CustomerDetailBody(props: CustomerDetailProps) {
  const { customerId } = props;
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const userId = useAuthStore((state) => state.user?.id ?? '');
  const { can, loading } = usePermission();
  const mayRead = can('customers', 'read');
  // There is no key while the permissions are still loading and don't allow reading yet, so a
  // refusal that may still turn isn't shown as "Customer not found". mayRead is part of the key,
  // so that a change of permission asks again.
  const key = loading && !mayRead ? null : `${storeId} ${customerId} ${userId} ${mayRead}`;
  // The last payment of a deleted customer must not take the page, and its receipt, from under the cashier.
  const [keepsDeleted, setKeepsDeleted] = useState(false);
  // survivorOf may give another id than the one asked for, which is why Page takes the id from the
  // loaded customer and not from the props.
  const read = useLocalData(key, CUSTOMER_PAGE_TABLES, async () =>
    mayRead ? loadCustomerPage(storeId, survivorOf(customerId), userId, { keepsDeleted }) : ('not-found' as const),
  );
  // Set during render and just once, as the flag isn't turned back while this component is
  // mounted. From then on, reads ask the loader to keep a deleted customer.
  if (!keepsDeleted && typeof read.data === 'object' && read.data.customer.deleted_at) setKeepsDeleted(true);
  if (typeof read.data === 'object') return <Page {...props} page={read.data} storeId={storeId} userId={userId} />;
  return (
    <View style={layout.fill}>
      <TitleRow {...props} title="Customer" />
      <Loaded from={read} what="the customer">
        {(answer) => typeof answer === 'string' && <EmptyState icon="person-outline" title={NOT_SHOWN[answer]} />}
      </Loaded>
    </View>
  );
}

/**
 * The same onLeave sits behind a back arrow on the left of a full page and behind a cross on the
 * right of the pane.
 */
function TitleRow(props: CustomerDetailProps & { title: string; meta?: string; children?: ReactNode }) {
  const { embedded, onLeave } = props;
  return (
    <View style={[styles.titleRow, embedded && styles.paneTitle]}>
      {!embedded && <IconButton icon="arrow-back" label="Go back" onPress={onLeave} />}
      <View style={layout.fill}>
        <Line look="title" accessibilityRole="header" numberOfLines={2}>
          {props.title}
        </Line>
        {props.meta && <Line look="small">{props.meta}</Line>}
      </View>
      {props.children}
      {embedded && <IconButton icon="close" label="Close customer" onPress={onLeave} />}
    </View>
  );
}

/**
 * Each tab has a bottom border of the same thickness, transparent unless chosen, so the labels
 * don't move when the choice changes.
 */
function TabBar({ tab, onChange }: { tab: CustomerDetailTab; onChange(tab: CustomerDetailTab): void }) {
  const colors = useThemeColor();
  return (
    <HorizontalCarouselScrollView
      accessibilityRole="tablist"
      style={[styles.tabs, { borderColor: colors.surfaceBorder }]}
      contentContainerStyle={styles.tabRow}
    >
      {TABS.map(([key, label]) => (
        <Pressable
          key={key}
          accessibilityRole="tab"
          accessibilityState={{ selected: key === tab }}
          onPress={() => onChange(key)}
          style={[styles.tab, { borderColor: key === tab ? colors.primary : 'transparent' }]}
        >
          <Line look="strong" tone={key === tab ? 'primary' : 'neutral'}>
            {label}
          </Line>
        </Pressable>
      ))}
    </HorizontalCarouselScrollView>
  );
}

/**
 * Lays out a loaded customer. Nearly everything shown hangs on two facts: whether there is an
 * account history, and which actions useCustomerActions returns. A missing action hides its
 * button.
 */
function Page(props: CustomerDetailProps & { page: CustomerPage; storeId: string; userId: string }) {
  const { page, storeId, hideNewOrder, onLeave } = props;
  const { customer, timeZone } = page;
  const customerId = customer.id;
  const outlet = useAuthStore((state) => state.selectedStore);
  const currency = outlet?.currency_code || 'GHS';
  const window = useWindowDimensions();
  // The window's width is a first guess. onLayout replaces it with the width of this view, which
  // in the directory's pane can be much smaller.
  const [width, setWidth] = useState(window.width);
  const [chosenTab, setTab] = useState(props.initialTab ?? 'details');
  const [sheet, setSheet] = useState<PageSheet | null>(props.openPayment ? 'payment' : null);
  const close = () => setSheet(null);
  // Remembers whom the open sheet was meant for. The comparison below runs during render, so an
  // edit or delete sheet isn't left open for the new id.
  const [shownId, setShownId] = useState(customerId);
  if (shownId !== customerId) {
    // Merged into another meanwhile. Money is theirs as well, but nobody meant to edit or delete them.
    setShownId(customerId);
    if (sheet !== 'payment') close();
  }

  const name = getCustomerDisplayName(customer);
  const hasHistory = hasAccountHistory(page);
  // Without a history there is no tab bar, so the details are shown whatever was chosen. The
  // choice itself is kept: a page opened with 'credit' goes to the statement as soon as a history
  // exists.
  const tab = hasHistory ? chosenTab : 'details';
  const history = useAccountHistory(page, storeId, props.userId, currency);
  const header = {
    name,
    id: customerId,
    outlet: outlet?.name ?? '',
    currency,
    timeZone,
    contact: outletContact(outlet),
  };
  const mayExport = usePermission().can('reports', 'export');
  // After a failed history read the statement is withheld, so an export isn't built from figures
  // that the page reports as failed.
  const exportItems = mayExport ? statementExportItems(history.error ? undefined : history.statement, header) : [];
  const actions = useCustomerActions(page, { storeId, hideNewOrder, exportItems, open: setSheet, onLeave });

  // A customer without a stored balance counts as owing nothing.
  const balance = customer.credit_balance_cents ?? 0;
  const items = customerProfileStatItems({ history: history.figures ?? null, creditBalanceCents: balance, currency });
  const isWide = width >= ONE_STRIP_WIDTH;
  const halves = items.map((item) => ({ ...item, flex: 1 }));
  // At 700 wide all the figures share one strip. At 400 the first two form one strip and the rest
  // a second, and flex 1 gives the cells of a strip equal widths.
  const strips = isWide ? [items] : [halves.slice(0, 2), halves.slice(2)];
  const button = isWide ? undefined : layout.grow;
  // Built once here and placed in one of two spots further down. The main button follows the
  // balance: with 2500 cents owed, "Record payment" is primary and "Order" secondary; at zero or
  // below it is the other way round.
  const summary = (
    <View style={layout.padded}>
      {hasHistory && strips.map((cells) => <CrmStatStrip key={cells[0]?.key} items={cells} />)}
      {hasHistory && <UnfinishedOrders customerId={customerId} dueCents={balance} />}
      {history.figures?.partialSales && <Line look="small">{PARTIAL_STATEMENT_WARNING}</Line>}
      {page.mode === 'unclaimed_cleanup' && (
        <Banner title="In nobody's book">Tidy the details, then assign this customer to yourself.</Banner>
      )}
      <View style={layout.buttons}>
        {actions.assignToMe && (
          <Button title="Assign to me" loading={actions.isClaiming} style={button} onPress={actions.assignToMe} />
        )}
        {actions.recordPayment && (
          <Button
            title="Record payment"
            variant={balance > 0 ? 'primary' : 'secondary'}
            style={button}
            onPress={actions.recordPayment}
          />
        )}
        {actions.order && (
          <Button
            title="Order"
            variant={balance > 0 ? 'secondary' : 'primary'}
            style={button}
            onPress={actions.order}
          />
        )}
      </View>
      {history.olderSales && <Line look="small">{history.olderSales}</Line>}
      {history.error && (
        <Banner tone="danger" title={history.error}>
          <TextLink label="Try again" onPress={history.retry} />
        </Banner>
      )}
    </View>
  );
  // Both sizes must suffice. A page 800 wide in a window 700 high still has one strip, but its
  // summary scrolls with the tab. The shared top is null when the summary stands, otherwise it
  // would appear twice.
  const summaryStands = isWide && window.height >= STANDING_SUMMARY_HEIGHT;
  const shared = { top: summaryStands ? null : summary, history, storeId, currency, timeZone };

  // The edit, delete and recommend sheets are mounted when opened, so each starts with fresh
  // fields. RecordCustomerPayment stays mounted and is steered by its customer id, null meaning
  // closed. It also needs the recordPayment action, so openPayment alone doesn't open it for
  // somebody who may not take payments.
  return (
    <View style={layout.fill} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
      <TitleRow {...props} title={name} meta={formatCustomerDetailMeta(customer)}>
        <MenuButton label="More for this customer" items={actions.menu} />
      </TitleRow>
      {summaryStands && summary}
      {hasHistory && <TabBar tab={tab} onChange={setTab} />}
      {tab === 'details' && (
        <ScrollView keyboardShouldPersistTaps="handled">
          {shared.top}
          <DetailsTab page={page} currency={currency} onEdit={actions.edit} />
        </ScrollView>
      )}
      {tab === 'credit' && <StatementTab {...shared} customer={customer} exportItems={exportItems} />}
      {tab === 'purchases' && <PurchasesTab {...shared} balanceCents={balance} />}

      {sheet === 'edit' && (
        <EditCustomerSheet page={page} storeId={storeId} mayManageCredit={actions.mayManageCredit} onClose={close} />
      )}
      {sheet === 'delete' && (
        <DeleteCustomerSheet customerId={customerId} name={name} onClose={close} onDeleted={onLeave} />
      )}
      {sheet === 'recommend' && (
        <RecommendDeleteSheet storeId={storeId} customerId={customerId} name={name} onClose={close} />
      )}
      <RecordCustomerPayment
        customerId={sheet === 'payment' && actions.recordPayment ? customerId : null}
        customerName={name}
        onClose={close}
        onSaved={props.onPaid}
        leavesAfterwards={props.onPaid !== undefined}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingHorizontal: 4, paddingTop: 12 },
  paneTitle: { paddingLeft: 16 },
  tabs: { marginHorizontal: 16, borderBottomWidth: 1 },
  tabRow: { flexGrow: 1, columnGap: 8 },
  tab: {
    flexGrow: 1,
    maxWidth: 160,
    minHeight: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderBottomWidth: 2,
  },
});
