/*
 * Shows one outlet's settings in tabs and lets them be edited, saved, discarded or closed. The
 * configuration hook holds the saved and the edited copy; the page wraps both into one editor
 * object that the tabs read from and write to, so unsaved edits outlive a change of tab. Saving
 * and closing report back through onListChanged, which has the parent read its list again. The
 * head, the tab's cards and the catalog's products share a single scrolling list, with the foot
 * bar fixed below it.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { type CloseOutletAnswer, CloseOutletModal } from '@/components/organisation/dialogs/CloseOutletModal';
import { DemoPrimaryButton, DemoToastStack, demoHub, useDemoToast } from '@/components/organisation/form';
import { useMerchantShellOptional } from '@/components/organisation/shell/context';
import { showSuccessToast } from '@/components/overlays/toast';
import { OUTLET_TABS, type OutletTabKey } from '@/lib/organisation/outlet-tabs';
import { outletWizardReturnHref } from '@/lib/organisation/outlet-wizard';
import { outletSetupGapLabel, outletSetupGaps } from '@/lib/organisation/setup-gaps';
import { messageOr } from '@/lib/values/error-message';
import { copyText } from '@/platform/clipboard';
import type { OutletLibrary, OutletSummary } from '@/services/organisation/outlets';
import { useThemeColor } from '@/theme/theme-store';
import { CatalogTab } from './catalog/CatalogTab';
import { ListingRowView } from './catalog/ListingRowView';
import { type Listings, useListings } from './catalog/use-listings';
import { closeOutlet } from './close-outlet';
import {
  type ChoosePartnerBook,
  OUTLET_READ_ONLY,
  OUTLET_UNSAVED,
  type OutletEditor,
  readOnly,
  useOutletConfiguration,
} from './editor';
import { FootBar } from './FootBar';
import { QuietButton } from './fields';
import { OutletStrip, OutletTabBar } from './OutletStrip';
import { ReadingOutlet } from './ReadingOutlet';
import { useOutletRights } from './rights';
import { outletSaveFault } from './save';
import { GeneralTab } from './tabs/GeneralTab';
import { PartnershipTab } from './tabs/PartnershipTab';
import { PaymentsTab } from './tabs/PaymentsTab';
import { PriceBooksTab } from './tabs/PriceBooksTab';
import { ShippingTab } from './tabs/ShippingTab';
import { StorefrontTab } from './tabs/StorefrontTab';
import { SuppliersTab } from './tabs/SuppliersTab';
import { TaxTab } from './tabs/TaxTab';
import { WarehousesTab } from './tabs/WarehousesTab';

/**
 * Decides which tabs exist here, not their order: the tab bar follows OUTLET_TABS. A first tab
 * that isn't in this list isn't opened.
 */
const SHOWN_TABS: readonly OutletTabKey[] = [
  'general',
  'catalog',
  'warehouses',
  'suppliers',
  'price_books',
  'partnership',
  'payments',
  'shipping',
  'tax',
  'storefront',
];

interface OutletPageProps {
  merchantId: string;
  outlet: OutletSummary;
  outlets: readonly OutletSummary[];
  library: OutletLibrary;
  /**
   * May come straight from the address, so it can be any text.
   */
  firstTab: string | null;
  /** The other outlet opens at the same tab. */
  onSelect: (storeId: string, tab: OutletTabKey) => void;
  /** The outlets, or what they share, aren't what they were. */
  onListChanged: () => void;
}

/** One outlet's configuration. Another outlet has a page of its own, so nothing of this one can reach it. */
export function OutletPage(props: OutletPageProps) {
  const { merchantId, outlet, outlets, library, firstTab, onSelect, onListChanged } = props;
  const router = useRouter();
  const colors = useThemeColor();
  const shell = useMerchantShellOptional();
  const rights = useOutletRights(outlet);
  const { toasts, showToast } = useDemoToast();
  const config = useOutletConfiguration(merchantId, outlet.id);
  // Read once, when the page mounts; an unknown or missing tab becomes general. Later changes of
  // firstTab have no effect on a mounted page.
  const [tab, setTab] = useState<OutletTabKey>(SHOWN_TABS.find((key) => key === firstTab) ?? 'general');
  const [isSaving, setIsSaving] = useState(false);
  // Both whether the dialog is open and what it is for; null means closed.
  const [closeMode, setCloseMode] = useState<'request' | 'cancel' | null>(null);
  const [isClosing, setIsClosing] = useState(false);

  const { saved, edited, closure, isDirty } = config;
  // Null until both copies are there, and everything below takes that as "not read yet". Without
  // the right to update settings, the readOnly members take the place of the config's change and
  // set, so the tabs needn't tell the two cases apart.
  const editor: OutletEditor | null = saved &&
    edited && {
      merchantId,
      storeId: outlet.id,
      saved,
      edited,
      form: edited.form,
      isDirty,
      closure,
      library,
      ...(rights.canUpdateSettings ? { change: config.change, set: config.set } : readOnly),
      // A section that failed to load is listed as unread. Tabs ask this before they show its
      // values, since an empty value alone doesn't tell "none" from "not known".
      isRead: (section) => !saved.unread.includes(section),
      // Wrapped in a function because the reload constant is only defined further down; naming it
      // directly here would throw while rendering.
      reload: () => void reload(),
      rights,
    };

  // The parent's list is read again only after the outlet itself was loaded. A failure ends in a
  // toast, so callers needn't catch anything.
  const reload = () =>
    config
      .load(saved ?? undefined)
      .then(onListChanged, (error) => showToast(messageOr(error, 'Could not load outlet.'), 'warning'));

  // Checks first, then writes. A fault in the form stops it before anything is sent, and a second
  // press during a save does nothing.
  const save = async () => {
    if (!saved || !edited || isSaving) return;
    const fault = outletSaveFault(edited, rights.canUpdateSettings);
    if (fault) return showToast(fault, 'warning');
    setIsSaving(true);
    try {
      // A falsy answer passes without a toast and without a new read of the list; only a real save
      // reports success.
      if (await config.save(rights)) {
        onListChanged();
        showToast('Outlet settings saved.', 'success');
      }
    } catch (error) {
      showToast(messageOr(error, 'Save failed.'), 'warning');
    }
    // Reached after success and failure alike, because the catch above throws nothing on. Without
    // it the button would stay disabled.
    setIsSaving(false);
  };

  // Carries out what the dialog confirmed, in whichever mode it was opened. The dialog closes only
  // on success, so after a failure it is still there for another try.
  const confirmClose = async (answer: CloseOutletAnswer) => {
    if (!closeMode) return;
    setIsClosing(true);
    // Once it is no longer the open one, the page would go over to another outlet.
    onSelect(outlet.id, tab);
    try {
      const { status, message } = await closeOutlet(outlet, closeMode, answer);
      showSuccessToast(message);
      setCloseMode(null);
      config.setClosure(status);
      onListChanged();
      // Not waited for: the outcome is already shown, and the shell may not exist around this
      // page.
      void shell?.refreshChromeHints();
    } catch (error) {
      showToast(messageOr(error, 'Close failed.'), 'warning');
    }
    setIsClosing(false);
  };

  const copyLink = async (link: string) =>
    (await copyText(link))
      ? showToast('Link copied.', 'success')
      : showToast('The link could not be copied.', 'warning');

  // Choosing the open outlet again does nothing. With nothing unsaved the switch is immediate;
  // otherwise the question comes first, and a refusal leaves the page and its edits as they are.
  const select = async (storeId: string) => {
    if (storeId !== outlet.id && (!isDirty || (await askToDrop(OUTLET_UNSAVED)))) onSelect(storeId, tab);
  };

  // The foot bar has three states: buttons for those who may change settings, a read-only line for
  // others, and no bar until the outlet is read. Saving also waits while the configuration is
  // catching up. The dialog's fallback mode of request matters only while it is hidden.
  return (
    <View style={[styles.page, { backgroundColor: colors.backgroundSoft }]}>
      <OutletBody
        merchantId={merchantId}
        storeId={outlet.id}
        editor={editor}
        tab={tab}
        onCopyLink={(link) => void copyLink(link)}
        onClose={setCloseMode}
        onChooseBook={config.choosePartnerBook}
        failure={config.error}
        onRetry={() => void config.loadOrTell()}
        head={
          <>
            <OutletStrip
              outlets={outlets}
              activeId={outlet.id}
              facts={editor && [editor.form.currencyCode, CLOSURE_WORDS[closure]].filter(Boolean).join(' · ')}
              note={editor && gapsOf(editor)}
              onSelect={(id) => void select(id)}
            />
            {editor && rights.canUpdateSettings && gapsOf(editor) ? (
              <QuietButton
                label="Finish setting it up"
                onPress={() => router.push(outletWizardReturnHref(outlet.id))}
              />
            ) : null}
            <OutletTabBar shown={SHOWN_TABS} active={tab} onSelect={setTab} />
          </>
        }
      />
      {editor && rights.canUpdateSettings ? (
        <FootBar state={isDirty ? 'Changes not saved yet' : 'Everything is saved'}>
          {isDirty && !isSaving ? <QuietButton label="Discard" onPress={config.discard} /> : null}
          <DemoPrimaryButton
            label={isSaving ? 'Saving…' : 'Save changes'}
            disabled={!isDirty || isSaving || config.isCatchingUp}
            onPress={() => void save()}
          />
        </FootBar>
      ) : editor ? (
        <FootBar state={OUTLET_READ_ONLY}>{null}</FootBar>
      ) : null}
      <DemoToastStack toasts={toasts} />
      <CloseOutletModal
        visible={closeMode !== null}
        mode={closeMode ?? 'request'}
        storeName={saved?.form.displayName ?? outlet.name}
        busy={isClosing}
        onClose={() => setCloseMode(null)}
        onConfirm={(answer) => void confirmClose(answer)}
      />
    </View>
  );
}

/**
 * Null stands for a state not worth a word. In the strip's facts such entries are filtered out:
 * EUR and closing give "EUR · Closing", EUR and open just "EUR".
 */
const CLOSURE_WORDS = { open: null, cancelled: null, closing: 'Closing', archived: 'Archived' };

/**
 * Works from the saved copy, not the edited one, so the note and the setup button don't change
 * until a save or a reload.
 */
function gapsOf({ saved, isRead, library }: OutletEditor): string | null {
  // Without the assets, the catalog and the warehouses aren't known, and reporting gaps would be a
  // guess.
  if (!isRead('assets')) return null;
  // Undefined both when the library has no catalogs to offer and when the saved id isn't among
  // them. In either case the count is passed on as not known rather than as zero.
  const catalog = library.catalogs?.find(({ id }) => id === saved.form.catalogId);
  return outletSetupGapLabel(
    outletSetupGaps({
      catalogId: saved.form.catalogId,
      productCountKnown: catalog !== undefined,
      productCount: catalog?.product_count,
      warehouseCount: saved.warehouseIds.length,
    }),
  );
}

interface OutletBodyProps {
  merchantId: string;
  storeId: string;
  /**
   * Null while the outlet is being read or couldn't be; failure tells which.
   */
  editor: OutletEditor | null;
  tab: OutletTabKey;
  head: React.ReactNode;
  failure: string | null;
  onRetry: () => void;
  onCopyLink: (link: string) => void;
  onClose: (mode: 'request' | 'cancel') => void;
  /** Also for managers, who change partners and no settings. */
  onChooseBook: ChoosePartnerBook;
}

/** One list, so that a catalog of thousands scrolls with the cards above it. Other tabs leave it empty. */
function OutletBody(props: OutletBodyProps) {
  // What remains in actions is the three callbacks that OutletTab takes, so a new prop added here
  // also has to be taken out or accepted there.
  const { merchantId, storeId, editor, tab, head, failure, onRetry, ...actions } = props;
  const isCatalog = tab === 'catalog';
  // Called on every tab because a hook can't be called conditionally; the second argument tells it
  // whether the catalog is the open tab.
  const listings = useListings({ merchantId, storeId, editor }, isCatalog);
  // The header is passed as an element, not as an inline component. An inline component would be a
  // new type on each render, and its fields would be mounted anew and lose focus while typing.
  return (
    <FlatList
      data={isCatalog ? (listings.page?.rows ?? []) : []}
      keyExtractor={({ id }) => id}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.content}
      onEndReached={() => void listings.loadMore()}
      ListHeaderComponent={
        <View role="tabpanel" aria-label={OUTLET_TABS.find(({ key }) => key === tab)?.label} style={styles.header}>
          {head}
          {editor ? (
            <OutletTab editor={editor} tab={tab} listings={listings} {...actions} />
          ) : (
            <ReadingOutlet failure={failure} onRetry={onRetry} />
          )}
        </View>
      }
      renderItem={({ item }) => (
        <ListingRowView row={item} listings={listings} canEdit={editor?.rights.canEditProducts === true} />
      )}
    />
  );
}

/**
 * Takes the callbacks' types from the body, so the two can't drift apart.
 */
interface OutletTabProps extends Pick<OutletBodyProps, 'tab' | 'onCopyLink' | 'onClose' | 'onChooseBook'> {
  editor: OutletEditor;
  listings: Listings;
}

/**
 * The editor is certain to exist here, because the body shows ReadingOutlet until it does.
 */
function OutletTab({ editor, tab, listings, onCopyLink, onClose, onChooseBook }: OutletTabProps) {
  switch (tab) {
    case 'catalog':
      return <CatalogTab editor={editor} listings={listings} />;
    case 'warehouses':
      return <WarehousesTab editor={editor} />;
    case 'suppliers':
      return <SuppliersTab editor={editor} />;
    case 'price_books':
      return <PriceBooksTab editor={editor} />;
    case 'partnership':
      return <PartnershipTab editor={editor} onChoose={onChooseBook} />;
    case 'payments':
      return <PaymentsTab editor={editor} />;
    case 'shipping':
      return <ShippingTab editor={editor} />;
    case 'tax':
      return <TaxTab editor={editor} />;
    case 'storefront':
      return <StorefrontTab editor={editor} onCopyLink={onCopyLink} />;
    // Covers general, and also any tab key without a case of its own.
    default:
      return <GeneralTab editor={editor} onClose={onClose} />;
  }
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { width: '100%', maxWidth: demoHub.maxWidth, alignSelf: 'center', gap: 0, padding: 16, paddingBottom: 32 },
  header: { gap: 16, marginBottom: 16 },
});
