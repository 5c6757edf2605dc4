/*
 * Turns price books on or off for an outlet. Books are read per store, while the enabled ids come
 * from the editor, and the two meet in a list filtered to the outlet's catalog. A toggle only
 * rewrites priceBookIds in the editor; the choice is stored when the outlet is saved. If either
 * source could not be read, the whole list gives way to a retry.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { useServerData } from '@/components/data';
import { DemoCard, DemoSectionHeader, DemoToggleRow } from '@/components/organisation/form';
import { PRICE_BOOKS_SETUP_HREF } from '@/lib/navigation/route-tables';
import { formatPriceBookValidity } from '@/lib/pricing/price-book-form';
import { listPriceBooks, type PriceBookRecord } from '@/services/catalog/price-books';
import { PriceBooksMigrationModal } from '../../price-books/PriceBooksMigrationModal';
import type { OutletEditor } from '../editor';
import { CardGrid, GridCell, Hint, NotRead, QuietButton } from '../fields';
import { toggled } from './WarehousesTab';

/** Which price books count at this outlet. */
export function PriceBooksTab({
  editor: { storeId, form, edited, set, isRead, reload, rights },
}: {
  editor: OutletEditor;
}) {
  const books = useServerData(`price-books:${storeId}`, () => listPriceBooks(storeId));
  // Both sources are needed: the books themselves and the outlet's enabled ids. While the books
  // are still loading there is no error, so the list component shows its own loading line.
  const isThere = isRead('assets') && !books.error;
  return (
    <CardGrid>
      <GridCell>
        {isThere ? (
          <OutletPriceBooksTab
            storeId={storeId}
            catalogId={form.catalogId || null}
            books={books.data ?? null}
            enabledIds={new Set(edited.priceBookIds)}
            canEnableBooks={rights.canUpdateSettings}
            onToggleBook={(id) => set({ priceBookIds: toggled(edited.priceBookIds, id) })}
          />
        ) : (
          <DemoCard>
            <DemoSectionHeader icon="pricetag-outline" title="Enabled price books" />
            <NotRead
              onRetry={() => {
                books.retry();
                // The retry reads the books again in either case, but reloads the outlet only when
                // its assets were among what was not read.
                if (!isRead('assets')) reload();
              }}
            />
          </DemoCard>
        )}
      </GridCell>
    </CardGrid>
  );
}

interface OutletPriceBooksTabProps {
  storeId: string;
  catalogId: string | null;
  /** Null until they are read. */
  books: readonly PriceBookRecord[] | null;
  enabledIds: ReadonlySet<string>;
  canEnableBooks: boolean;
  onToggleBook(bookId: string): void;
}

/**
 * Lists one catalog's books, inactive ones included and marked as such. Without a catalog there is
 * nothing to filter by, so it asks for one before looking at the books.
 */
function OutletPriceBooksTab({ storeId, catalogId, books, enabledIds, ...rest }: OutletPriceBooksTabProps) {
  if (!catalogId) {
    return (
      <DemoCard>
        <DemoSectionHeader
          icon="pricetag-outline"
          title="Choose a catalog first"
          subtitle="Open the Catalog tab and assign a catalog to this outlet."
        />
      </DemoCard>
    );
  }
  // Undefined while books is null, which shows the loading line; an empty array means the read is
  // done and this catalog has none. The two cases must stay apart, or loading would look like an
  // empty catalog.
  const shown = books?.filter(({ catalog_id }) => catalog_id === catalogId);
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="pricetag-outline"
        title="Enabled price books"
        subtitle="Only books for this outlet's catalog. Turn books on or off, then save with the bar below. Assign a book to a partner on the Partnership tab."
      />
      <View style={styles.rows}>
        {shown ? null : <Hint>Loading the price books…</Hint>}
        {shown?.length === 0 ? (
          <>
            <Hint>No price books for this catalog yet.</Hint>
            <QuietButton
              label="Create books in Setup → Price books"
              onPress={() => router.push(PRICE_BOOKS_SETUP_HREF)}
            />
          </>
        ) : null}
        {shown?.map((book) => (
          <DemoToggleRow
            key={book.id}
            title={`${book.name}${book.is_active ? '' : ' · inactive'}`}
            hint={formatPriceBookValidity(book)}
            value={enabledIds.has(book.id)}
            disabled={!rest.canEnableBooks}
            onValueChange={() => rest.onToggleBook(book.id)}
          />
        ))}
      </View>
      <PriceBooksMigrationModal storeId={storeId} canManage={rest.canEnableBooks} />
    </DemoCard>
  );
}

const styles = StyleSheet.create({ rows: { gap: 16 } });
