/*
 * Edits the everyday settings of one outlet, tab by tab. The configuration hook holds two
 * versions, `saved` and `edited`; once both are there, they go into the `editor` that the tabs
 * read from and write to. Saving covers the open tab: its input is checked, its edits alone are
 * laid over `saved`, and the result goes to the hook. Without the right to update settings, the
 * tabs get the read-only setters, and the foot shows a notice instead of the button.
 */
import { useRouter } from 'expo-router';
import { useMemo, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { DemoCard, DemoPrimaryButton, DemoSectionHeader, DemoToggleRow, demoHub } from '@/components/organisation/form';
import { useMerchantPageHeader, useMerchantShellOptional } from '@/components/organisation/shell/context';
import { showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { isStoreTypeScopeComplete } from '@/lib/onboarding/store-type-scope';
import { typedCents } from '@/lib/organisation/outlet-form';
import { isEdited, OUTLET_SETUP_TABS, type OutletSetupTab, withEdits } from '@/lib/organisation/outlet-parts';
import { messageOr } from '@/lib/values/error-message';
import type { OutletLibrary, OutletSummary } from '@/services/organisation/outlets';
import { useThemeColor } from '@/theme/theme-store';
import {
  OUTLET_READ_ONLY,
  OUTLET_UNSAVED,
  type OutletEditor,
  readOnly,
  useOutletConfiguration,
} from '../outlets/editor';
import { FootBar } from '../outlets/FootBar';
import { CardGrid, Field, GridCell } from '../outlets/fields';
import { OutletStrip, OutletTabBar } from '../outlets/OutletStrip';
import { ReadingOutlet } from '../outlets/ReadingOutlet';
import { useOutletRights } from '../outlets/rights';
import { OperatingEnvironment } from '../outlets/tabs/GeneralTab';
import { OnlineCheckout, PayoutNumber } from '../outlets/tabs/PaymentsTab';
import { ShippingTab } from '../outlets/tabs/ShippingTab';
import { Pictures } from '../outlets/tabs/StorefrontTab';
import { SuppliersTab } from '../outlets/tabs/SuppliersTab';
import { ServingWarehouses } from '../outlets/tabs/WarehousesTab';

const SAVED: Record<OutletSetupTab, string> = {
  general: 'Outlet general settings updated.',
  payments: 'Payment settings updated.',
  shipping: 'Delivery pricing updated. Tax / EVAT: use Outlets → Tax.',
  storefront: 'Storefront branding updated.',
  suppliers: 'Supplier assignments updated.',
  warehouses: 'Warehouse assignments updated.',
};

interface SetupPageProps {
  merchantId: string;
  outlet: OutletSummary;
  outlets: readonly OutletSummary[];
  library: OutletLibrary;
  tab: OutletSetupTab;
  onTab: (tab: OutletSetupTab) => void;
  onSelect: (storeId: string) => void;
  onListChanged: () => void;
}

/** One outlet. Another one has a page of its own, so nothing of this one can reach it. */
export function SetupPage(props: SetupPageProps) {
  const { merchantId, outlet, outlets, library, tab, onTab, onSelect, onListChanged } = props;
  const colors = useThemeColor();
  const rights = useOutletRights(outlet);
  const config = useOutletConfiguration(merchantId, outlet.id);
  const [isSaving, setIsSaving] = useState(false);
  const { saved, edited, isDirty } = config;

  const router = useRouter();
  // Outside the merchant shell there is no width to go by, so it counts as narrow and the button
  // gets its short title; its accessibility label stays the full one.
  const hasRoom = useMerchantShellOptional()?.isWide ?? false;
  // Memoised so that the header hook gets the same object until the router, the outlet or the room
  // changes, instead of a new one with every keystroke in the form.
  const header = useMemo(() => {
    const seeAll = () => router.push({ pathname: '/merchant/outlets', params: { storeId: outlet.id } });
    return {
      title: 'Outlet setup',
      subtitle: outlet.name,
      right: (
        <Button
          title={hasRoom ? 'All settings' : 'All'}
          accessibilityLabel="All settings"
          variant="secondary"
          size="sm"
          onPress={seeAll}
        />
      ),
    };
  }, [router, outlet, hasRoom]);
  useMerchantPageHeader(header);

  // Null until the outlet has been read, which is also what the page goes by to show the reading
  // or failure view instead of a tab. `change` and `set` are picked here by right, so the tabs get
  // them under the same names either way.
  const editor: OutletEditor | null = saved &&
    edited && {
      merchantId,
      storeId: outlet.id,
      saved,
      edited,
      form: edited.form,
      isDirty,
      closure: config.closure,
      library,
      ...(rights.canUpdateSettings ? { change: config.change, set: config.set } : readOnly),
      isRead: (section) => !saved.unread.includes(section),
      // The failure handler is the second argument of `then`, so it hears of a failed load, not of
      // an error thrown by `onListChanged`. The list is refreshed after the load has gone through.
      reload: () =>
        void config
          .load(saved)
          .then(onListChanged, (error) => showAlert('Outlet setup', messageOr(error, 'Could not load outlet.'))),
      rights,
    };
  // Tells whether the open tab has edits, which is what Save and the words in the foot go by. The
  // question before leaving the outlet goes by `isDirty` instead.
  const isTabEdited = saved !== null && edited !== null && isEdited(tab, { saved, edited });

  const save = async () => {
    if (!saved || !edited || !editor) return;
    const fault = faultOf(tab, editor);
    if (fault) return showAlert(...fault);
    // Set after the checks, since a fault returns early and would leave the button stuck on
    // 'Saving…'.
    setIsSaving(true);
    try {
      // What was edited in the other tabs stays there, unsaved.
      if (await config.save(rights, withEdits(saved, { saved, edited }, tab))) {
        showAlert('Saved', SAVED[tab]);
        onListChanged();
      }
    } catch (error) {
      showAlert('Save failed', error instanceof ApiError ? error.message : messageOr(error, 'Could not save.'));
    }
    // Reached after a failure too, as the `catch` doesn't throw on. When `config.save` gives a
    // falsy result, there is no message and no refresh from here, but the button still comes back.
    setIsSaving(false);
  };

  // The outlet already shown is left alone. With nothing edited, another one opens at once; with
  // edits, the user first has to agree to drop them, as they belong to the page that the switch
  // replaces.
  const select = async (id: string) => {
    if (id !== outlet.id && (!isDirty || (await askToDrop(OUTLET_UNSAVED)))) onSelect(id);
  };

  return (
    <View style={[styles.page, { backgroundColor: colors.backgroundSoft }]}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <OutletStrip
          outlets={outlets}
          activeId={outlet.id}
          facts={edited?.form.currencyCode ?? null}
          note={null}
          onSelect={(id) => void select(id)}
        />
        <OutletTabBar
          shown={OUTLET_SETUP_TABS}
          active={tab}
          onSelect={(key) => onTab(OUTLET_SETUP_TABS.find((one) => one === key) ?? 'general')}
        />
        {editor ? (
          <TabBody tab={tab} editor={editor} />
        ) : (
          <ReadingOutlet failure={config.error} onRetry={() => void config.loadOrTell()} />
        )}
      </ScrollView>
      {editor && rights.canUpdateSettings ? (
        <FootBar state={isTabEdited ? 'Changes not saved yet' : 'Everything here is saved'}>
          <DemoPrimaryButton
            label={isSaving ? 'Saving…' : 'Save'}
            disabled={!isTabEdited || isSaving || config.isCatchingUp}
            onPress={() => void save()}
          />
        </FootBar>
      ) : editor ? (
        <FootBar state={OUTLET_READ_ONLY}>{null}</FootBar>
      ) : null}
    </View>
  );
}

/**
 * Checks what the open tab is about to save and nothing else, so a gap in another tab doesn't
 * block it. Null means no fault; otherwise title and message stand in the order in which
 * `showAlert` takes them, as the caller spreads them.
 */
function faultOf(tab: OutletSetupTab, { form }: OutletEditor): [title: string, message: string] | null {
  // The message names the first thing left to pick: the environment while the scope is empty, and
  // the open market once a scope is set but not complete.
  if (tab === 'general' && !isStoreTypeScopeComplete(form.storeTypeScope || null, form.openMarketId)) {
    const missing = form.storeTypeScope ? 'open market' : 'operating environment';
    return ['Operating environment required', `Pick an ${missing} before saving this outlet.`];
  }
  // A threshold that comes to 0 cents is refused too, as the test is for a truthy amount.
  if (tab === 'shipping' && form.deliveryMode === 'free_over_threshold' && !typedCents(form.freeDeliveryThreshold))
    return ['Threshold required', 'Enter a free-delivery threshold amount.'];
  return null;
}

function TabBody({ tab, editor }: { tab: OutletSetupTab; editor: OutletEditor }) {
  if (tab === 'general') return <General editor={editor} />;
  if (tab === 'payments') {
    return (
      <CardGrid>
        <GridCell>
          <OnlineCheckout editor={editor} />
        </GridCell>
        <GridCell>
          <PayoutNumber editor={editor} />
        </GridCell>
      </CardGrid>
    );
  }
  // The partner minimum is left out when its section wasn't read, as the switch would otherwise
  // show a value that isn't known.
  if (tab === 'shipping') {
    return (
      <>
        <ShippingTab editor={editor} />
        {editor.isRead('partnerMinimum') ? (
          <DemoCard>
            <DemoToggleRow
              title="Block partner orders under their minimum"
              hint="Off: the till only warns."
              value={editor.form.blockPartnerMinimumOrder}
              onValueChange={(blockPartnerMinimumOrder) => editor.change({ blockPartnerMinimumOrder })}
            />
          </DemoCard>
        ) : null}
      </>
    );
  }
  if (tab === 'suppliers') return <SuppliersTab editor={editor} />;
  // Storefront and warehouses are what remains here, so a new tab without a branch of its own
  // above would show the warehouses.
  return (
    <CardGrid>
      <GridCell>{tab === 'storefront' ? <Pictures editor={editor} /> : <ServingWarehouses editor={editor} />}</GridCell>
    </CardGrid>
  );
}

function General({ editor }: { editor: OutletEditor }) {
  const { form, saved, change, library } = editor;
  // Goes by the saved warehouses, so one just turned on in the Warehouses tab counts after it has
  // been saved.
  const serving = (library.warehouses ?? []).filter(
    ({ id, is_active }) => is_active && saved.warehouseIds.includes(id),
  );
  const switchSource = (fulfillFromWarehouse: boolean) => {
    // Where it isn't known here what serves the outlet, the server names the warehouse, or refuses.
    const isKnown = editor.isRead('assets') && library.warehouses;
    const { fulfillmentWarehouseId: earlier } = saved.form;
    // Switching off puts the saved warehouse id back, so on and off again leaves no changed id
    // behind.
    if (!fulfillFromWarehouse || !isKnown) return change({ fulfillFromWarehouse, fulfillmentWarehouseId: earlier });
    // The saved warehouse is kept while it still serves the outlet; next comes the default one,
    // then the first. With A and B serving, B the default and C saved, it is B. With none serving,
    // the form isn't changed and the switch stays as it was.
    const source = serving.find(({ id }) => id === earlier) ?? serving.find((one) => one.is_default) ?? serving[0];
    if (!source)
      return showAlert('No warehouse yet', 'Turn on a warehouse for this outlet first, on its Warehouses tab.');
    change({ fulfillFromWarehouse, fulfillmentWarehouseId: source.id });
  };
  // An id that isn't among the serving warehouses finds nothing, and the hint then speaks of a
  // warehouse without naming it.
  const source = serving.find(({ id }) => id === form.fulfillmentWarehouseId);
  const fromWarehouse = source ? `From ${source.name}` : 'On: they come from a warehouse.';
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader icon="call-outline" title="Contact" subtitle="Printed on receipts and invoices." />
          <Field
            label="Contact phone"
            keyboardType="phone-pad"
            value={form.phone}
            onChangeText={(phone) => change({ phone })}
          />
          <Field
            label="Email"
            keyboardType="email-address"
            autoCapitalize="none"
            value={form.email}
            onChangeText={(email) => change({ email })}
          />
          <Field label="Address" multiline value={form.address} onChangeText={(address) => change({ address })} />
          <Field label="Town/Area" value={form.town} onChangeText={(town) => change({ town })} />
          <DemoToggleRow
            title="Fulfil online orders from a warehouse"
            hint={form.fulfillFromWarehouse ? fromWarehouse : 'Off: they come from the shop floor.'}
            value={form.fulfillFromWarehouse}
            onValueChange={switchSource}
          />
        </DemoCard>
      </GridCell>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader icon="map-outline" title="Operating Mode" />
          <OperatingEnvironment form={form} change={change} />
        </DemoCard>
      </GridCell>
    </CardGrid>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: {
    width: '100%',
    maxWidth: demoHub.maxWidth,
    alignSelf: 'center',
    gap: 16,
    padding: 16,
    paddingBottom: 32,
  },
});
