/*
 * Shows an outlet's partners, each with the price book it buys by, and lets the user choose
 * another. The outer component reads books and partners, as far as permissions allow, and passes
 * them down with the editor's unsaved choices. A chip press records a pending choice through
 * onChoose; the row's Save button sends it to the server at once, replaces the changed partner in
 * the local list, asks for a fresh read and drops the pending entry. A choice not saved this way
 * stays pending in the editor.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useServerData } from '@/components/data';
import { useChangedList } from '@/components/data/use-changed-list';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { DemoCard, DemoSectionHeader } from '@/components/organisation/form';
import { showError, showInfo } from '@/components/overlays/alerts';
import {
  assignedBookOf,
  partnerBookOutletWarning,
  partnerBookSummary,
  untilBookBegins,
} from '@/lib/customers/partners/books';
import { type PartnerRecord, partnerErrorMessage, sortPartnersForList } from '@/lib/customers/partners/record';
import type { OutletConfiguration } from '@/lib/organisation/outlet-form';
import { listPriceBooks, type PriceBookRecord } from '@/services/catalog/price-books';
import { listPartners, setPartnerOutletBook } from '@/services/customers/partners';
import type { ChoosePartnerBook, OutletEditor } from '../editor';
import { Amber, Hint, HubChip, NotRead, QuietButton, Strong } from '../fields';

/** What the outlet's partners buy by, partner by partner. Each choice is saved by itself, or with the outlet's changes. */
export function PartnershipTab({ editor, onChoose }: { editor: OutletEditor; onChoose: ChoosePartnerBook }) {
  const { storeId, edited, library, isRead, reload } = editor;
  const { can } = usePermission(storeId);
  const canReadBooks = can('price_books', 'read');
  const canReadPartners = can('partners', 'read');
  // Permissions are part of the key because they decide what read fetches: the same store gives
  // other contents once a right is gained or lost.
  const key = `outlet-partners:${storeId}:${canReadBooks}:${canReadPartners}`;
  const read = async () => {
    // A missing right gives an empty list instead of a request, so one denied resource does not
    // keep the other from showing.
    const [books, partners] = await Promise.all([
      canReadBooks ? listPriceBooks(storeId) : [],
      canReadPartners ? readTopPartners(storeId) : [],
    ]);
    return { books, partners };
  };
  const reading = useServerData(key, read, ['partner_outlets']);
  const catalogId = edited.form.catalogId || null;
  if (!isRead('assets')) {
    return (
      <DemoCard>
        <DemoSectionHeader icon="people-outline" title="Partnership" />
        <NotRead onRetry={reload} />
      </DemoCard>
    );
  }
  return (
    <Loaded from={reading} what="the partners and their price books">
      {({ books, partners }) => (
        <OutletPartnershipTab
          storeId={storeId}
          catalogId={catalogId}
          catalogName={library.catalogs?.find(({ id }) => id === catalogId)?.name ?? null}
          books={books}
          partners={partners}
          onSaved={reading.retry}
          enabledIds={new Set(edited.priceBookIds)}
          pending={edited.partnerBooks}
          onChoose={onChoose}
          canAssignPartners={can('partners', 'update')}
        />
      )}
    </Loaded>
  );
}

interface OutletPartnershipTabProps {
  storeId: string;
  catalogId: string | null;
  catalogName: string | null;
  books: readonly PriceBookRecord[];
  partners: readonly PartnerRecord[];
  onSaved: () => void;
  enabledIds: ReadonlySet<string>;
  /**
   * Unsaved choices by partner id. A present key with null means "no book" was chosen; an absent
   * key means nothing is pending.
   */
  pending: OutletConfiguration['partnerBooks'];
  onChoose: ChoosePartnerBook;
  canAssignPartners: boolean;
}

const NOT_ENABLED = 'Enable this book on the Price books tab before saving.';

/**
 * Asks for root-level partners, inactive ones included, since sub-partners follow their parent's
 * book.
 */
const readTopPartners = async (storeId: string) =>
  sortPartnersForList(await listPartners(storeId, { includeInactive: true, parentId: 'root' }));

function OutletPartnershipTab(props: OutletPartnershipTabProps) {
  const { storeId, catalogId, catalogName, books, enabledIds, pending, onChoose, canAssignPartners, onSaved } = props;
  // Local copy of the rows, so that save can swap in the partner the server returned before the
  // fresh read arrives.
  const [partners, change] = useChangedList(props.partners);
  const [savingId, setSavingId] = useState<string | null>(null);
  const today = useBusinessToday(useStoreTimezone(storeId));

  if (!catalogId) {
    return (
      <DemoCard>
        <DemoSectionHeader icon="people-outline" title="Choose a catalog first" />
        <Hint>Open the Catalog tab and assign a catalog to this outlet.</Hint>
      </DemoCard>
    );
  }

  // Only books of the outlet's catalog are offered. The chips come from those also enabled in the
  // editor, saved or not.
  const ofCatalog = books.filter((book) => book.catalog_id === catalogId);
  const enabled = ofCatalog.filter(({ id }) => enabledIds.has(id));
  // Built from all the books, not just this catalog's, so a partner's summary can also name a book
  // from another catalog.
  const names = new Map(books.map(({ id, name }) => [id, name]));

  // Saves one partner's book without waiting for the outlet's own save. If the request fails, the
  // catch is reached before the pending choice is dropped, so the selection stays and can be sent
  // again.
  async function save(partner: PartnerRecord, bookId: string | null) {
    setSavingId(partner.id);
    try {
      const changed = await setPartnerOutletBook(storeId, partner.id, bookId);
      change((rows) => rows.map((row) => (row.id === changed.id ? changed : row)));
      onSaved();
      // Undefined drops the pending entry; the saved book now equals it, so the row falls back to
      // the stored value.
      onChoose(partner.id, undefined);
      showInfo('Price book saved', 'Tills pick up the new book on their next sync.');
    } catch (error) {
      showError('Price book', partnerErrorMessage(error, 'Could not save the price book.'));
    }
    setSavingId(null);
  }

  const row = (partner: PartnerRecord) => {
    const saved = assignedBookOf(partner);
    // Tests for the key and not the value, because a pending null is a real choice: with book A
    // saved and null pending, chosen is null and the Save button appears.
    const chosen = partner.id in pending ? (pending[partner.id] ?? null) : saved;
    const here = { ...partner, outlet_catalog_name: partner.outlet_catalog_name || catalogName };
    const warning = partnerBookOutletWarning(here);
    // With nothing enabled, the chosen book alone is still listed if it belongs to this catalog,
    // so the row can show what is selected beside the notice to enable it.
    const choices = enabled.length > 0 ? enabled : ofCatalog.filter(({ id }) => id === chosen);
    // Going back to the saved book clears the pending entry, so no change is left behind: with A
    // saved, pressing B passes B on and pressing A again passes undefined.
    const choose = (bookId: string | null) => onChoose(partner.id, bookId === saved ? undefined : bookId);
    const isSaving = savingId === partner.id;
    // The start notice concerns only a new choice; a book that is already saved gives undefined
    // here.
    const book = chosen === saved ? undefined : enabled.find(({ id }) => id === chosen);
    const until = book && untilBookBegins(book, today);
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
        {until ? <Amber>{until}</Amber> : null}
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
            onPress={() =>
              router.push({ pathname: '/partners/till-preview', params: { partnerId: partner.id, storeId } })
            }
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
      {partners.length === 0 ? (
        <View style={styles.partner}>
          <Hint>No partners yet.</Hint>
          <QuietButton
            label="Create one under Partners"
            onPress={() => router.push({ pathname: '/partners', params: { storeId } })}
          />
        </View>
      ) : null}
      <View style={styles.partners}>{partners.map(row)}</View>
    </DemoCard>
  );
}

const styles = StyleSheet.create({
  partners: { gap: 24 },
  partner: { gap: 8 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
