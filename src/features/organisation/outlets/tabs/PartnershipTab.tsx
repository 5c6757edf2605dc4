import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { DemoCard, DemoSectionHeader, demoHub } from '@/components/organisation/form';
import { showError, showInfo } from '@/components/overlays/alerts';
import { assignedBookOf, partnerBookOutletWarning, partnerBookSummary } from '@/lib/customers/partners/books';
import { type PartnerRecord, partnerErrorMessage, sortPartnersForList } from '@/lib/customers/partners/record';
import { listPriceBooks, type PriceBookRecord } from '@/services/catalog/price-books';
import { listPartners, setPartnerOutletBook } from '@/services/customers/partners';
import type { OutletEditor } from '../editor';
import { Amber, Hint, HubChip, QuietButton, Strong } from '../fields';

/** What the outlet's partners buy by, partner by partner. Each choice is saved by itself. */
export function PartnershipTab({ editor }: { editor: OutletEditor }) {
  const { storeId, edited, library } = editor;
  const { can } = usePermission(storeId);
  const canReadBooks = can('price_books', 'read');
  const [books, setBooks] = useState<readonly PriceBookRecord[]>([]);
  useEffect(() => {
    if (!canReadBooks) return;
    let isCurrent = true;
    listPriceBooks(storeId).then(
      (found) => isCurrent && setBooks(found),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [storeId, canReadBooks]);
  const catalogId = edited.form.catalogId || null;
  return (
    <OutletPartnershipTab
      storeId={storeId}
      catalogId={catalogId}
      catalogName={library.catalogs?.find(({ id }) => id === catalogId)?.name ?? null}
      books={books}
      enabledIds={new Set(edited.priceBookIds)}
      canAssignPartners={can('partners', 'update')}
      canReadPartners={can('partners', 'read')}
    />
  );
}

interface OutletPartnershipTabProps {
  storeId: string;
  catalogId: string | null;
  catalogName: string | null;
  books: readonly PriceBookRecord[];
  enabledIds: ReadonlySet<string>;
  canAssignPartners: boolean;
  canReadPartners: boolean;
}

const NOT_ENABLED = 'Enable this book on the Price books tab before saving.';

const readTopPartners = async (storeId: string) =>
  sortPartnersForList(await listPartners(storeId, { includeInactive: true, parentId: 'root' }));

function OutletPartnershipTab(props: OutletPartnershipTabProps) {
  const { storeId, catalogId, catalogName, books, enabledIds, canAssignPartners, canReadPartners } = props;
  const [partners, setPartners] = useState<readonly PartnerRecord[]>([]);
  const [isLoading, setIsLoading] = useState(canReadPartners);
  const [pending, setPending] = useState<Readonly<Record<string, string | null>>>({});
  const [savingId, setSavingId] = useState<string | null>(null);

  useEffect(() => {
    if (!storeId || !canReadPartners) return;
    let isCurrent = true;
    setIsLoading(true);
    const show = (found: readonly PartnerRecord[]) => {
      if (!isCurrent) return;
      setPartners(found);
      setIsLoading(false);
    };
    readTopPartners(storeId).then(show, () => show([]));
    return () => {
      isCurrent = false;
    };
  }, [storeId, canReadPartners]);

  if (!catalogId) {
    return (
      <DemoCard>
        <DemoSectionHeader icon="people-outline" title="Choose a catalog first" />
        <Hint>Open the Catalog tab and assign a catalog to this outlet.</Hint>
      </DemoCard>
    );
  }

  const ofCatalog = books.filter((book) => book.catalog_id === catalogId);
  const enabled = ofCatalog.filter(({ id }) => enabledIds.has(id));
  const names = new Map(books.map(({ id, name }) => [id, name]));

  async function save(partner: PartnerRecord, bookId: string | null) {
    setSavingId(partner.id);
    try {
      const changed = await setPartnerOutletBook(storeId, partner.id, bookId);
      setPartners((rows) => rows.map((row) => (row.id === changed.id ? changed : row)));
      setPending(({ [partner.id]: _saved, ...others }) => others);
      showInfo('Price book saved', 'Tills pick up the new book on their next sync.');
      setPartners(await readTopPartners(storeId));
    } catch (error) {
      showError('Price book', partnerErrorMessage(error, 'Could not save the price book.'));
    }
    setSavingId(null);
  }

  const row = (partner: PartnerRecord) => {
    const saved = assignedBookOf(partner);
    const chosen = partner.id in pending ? (pending[partner.id] ?? null) : saved;
    const here = { ...partner, outlet_catalog_name: partner.outlet_catalog_name || catalogName };
    const warning = partnerBookOutletWarning(here);
    const choices = enabled.length > 0 ? enabled : ofCatalog.filter(({ id }) => id === chosen);
    const choose = (bookId: string | null) => setPending({ ...pending, [partner.id]: bookId });
    const isSaving = savingId === partner.id;
    return (
      <View key={partner.id} style={styles.partner}>
        <Strong>{partner.name}</Strong>
        <Hint>{partnerBookSummary(here, names)}</Hint>
        {warning ? <Amber>{warning}</Amber> : null}
        <View role="group" aria-label={`Price book of ${partner.name}`} style={styles.chips}>
          <HubChip
            label="No book"
            selected={chosen === null}
            disabled={!canAssignPartners}
            onPress={() => choose(null)}
          />
          {choices.map(({ id, name, is_active }) => (
            <HubChip
              key={id}
              label={is_active ? name : `${name} (inactive)`}
              selected={chosen === id}
              disabled={!canAssignPartners}
              onPress={() => choose(id)}
            />
          ))}
        </View>
        {enabled.length === 0 && chosen ? <Amber>{NOT_ENABLED}</Amber> : null}
        <View style={styles.chips}>
          {canAssignPartners && chosen !== saved ? (
            <QuietButton
              label={isSaving ? 'Saving…' : 'Save'}
              disabled={isSaving}
              onPress={() => void save(partner, chosen)}
            />
          ) : null}
          <QuietButton
            label="Till preview"
            onPress={() => router.push({ pathname: '/partners/till-preview', params: { partnerId: partner.id } })}
          />
        </View>
      </View>
    );
  };

  return (
    <DemoCard>
      <DemoSectionHeader
        icon="people-outline"
        title="Partner books at this outlet"
        subtitle="Enable books on the Price books tab first, then assign one here. Top-level partners only. Sub-partners inherit the parent book."
      />
      {isLoading ? <ActivityIndicator color={demoHub.brand600} accessibilityLabel="Loading the partners" /> : null}
      {!isLoading && partners.length === 0 ? (
        <View style={styles.partner}>
          <Hint>No partners yet.</Hint>
          <QuietButton label="Create one under Partners" onPress={() => router.push('/partners')} />
        </View>
      ) : null}
      <View style={styles.partners}>{isLoading ? null : partners.map(row)}</View>
    </DemoCard>
  );
}

const styles = StyleSheet.create({
  partners: { gap: 24 },
  partner: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
