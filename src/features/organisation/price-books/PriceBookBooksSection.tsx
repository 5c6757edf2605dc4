/*
 * Lists price books with their state, catalog, validity and number of prices, and opens the sheet
 * that creates or edits one. A single state value decides whether that sheet is open and for which
 * book. The books belong to the parent: after a save or a delete this section closes the sheet,
 * shows a toast and reports the change, but leaves the list as it was given. Creating and deleting
 * depend on the permissions for the store, while the Edit and Prices buttons follow the flag from
 * the parent.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CrmListDivider, CrmListSurface } from '@/components/crm';
import { Button, EmptyState, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { localDateString } from '@/lib/pricing/partner-book';
import { formatPriceBookValidity } from '@/lib/pricing/price-book-form';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { deletePriceBook, type PriceBookRecord } from '@/services/catalog/price-books';
import { OPACITY } from '@/theme/interaction';
import type { BadgeTone } from '@/theme/kit-tokens';
import { PriceBookEditor } from './PriceBookEditor';

interface PriceBookBooksSectionProps {
  storeId: string;
  merchantId: string | null;
  books: readonly PriceBookRecord[];
  canUpdate: boolean;
  /**
   * Called after a successful save or delete. The parent has to supply the new books, or the list
   * goes on showing the old ones.
   */
  onChanged(): void;
}

/** The organisation's price books, and the way to their prices. */
export function PriceBookBooksSection({
  storeId,
  merchantId,
  books,
  canUpdate,
  onChanged,
}: PriceBookBooksSectionProps) {
  const { can } = usePermission(storeId);
  // Null means no sheet, 'new' a blank one, and a record the sheet for that book. The record is
  // the one that was pressed, so a later refresh of the list doesn't replace it.
  const [edited, setEdited] = useState<PriceBookRecord | 'new' | null>(null);
  const canCreate = can('price_books', 'create');
  // The sheet is closed before the push, since this screen can stay mounted beneath the next one
  // and would otherwise still show it on the way back.
  const openPrices = ({ id }: PriceBookRecord) => {
    setEdited(null);
    // Encoding keeps an id with a slash or a question mark within its one path segment.
    router.push(`/merchant/price-books/${encodeURIComponent(id)}`);
  };
  // Nothing is sent until the user confirms. The sheet closes only after the delete has succeeded,
  // so a failure leaves it open with whatever was typed, and the toast tells why.
  const remove = async (book: PriceBookRecord) => {
    const message = 'Its prices go with it. This can’t be undone; to stop it for a while, switch it off.';
    if (!(await confirm(`Delete ${book.name}?`, message, { confirmText: 'Delete', destructive: true }))) return;
    try {
      await deletePriceBook(storeId, book.id);
      setEdited(null);
      showSuccessToast(`${book.name} is deleted.`);
      onChanged();
    } catch (error) {
      showErrorToast(messageOr(error, 'Could not delete this price book.'));
    }
  };
  // Both 'new' and null become undefined here, which the editor takes as creating. Whether the
  // editor is shown at all is therefore decided by the state value and not by this one.
  const book = edited === 'new' ? undefined : (edited ?? undefined);
  // The editor is keyed by the book's id because it reads its starting form only once, when
  // mounted. A different key gives it a fresh form and not the fields of the previous book.
  return (
    <View style={styles.section}>
      <View style={styles.head}>
        <Hint style={styles.grow}>What partners pay in place of the public price.</Hint>
        {canCreate && books.length > 0 ? (
          <Button size="sm" title="New price book" onPress={() => setEdited('new')} />
        ) : null}
      </View>
      <CrmListSurface>
        {books.length === 0 ? (
          <EmptyState
            icon="book-outline"
            title={canCreate ? 'No price books yet' : 'No price books yet. Ask the owner to create one.'}
            actionLabel={canCreate ? 'New price book' : undefined}
            onAction={() => setEdited('new')}
          />
        ) : null}
        {books.map((one, at) => (
          <View key={one.id}>
            {at > 0 ? <CrmListDivider /> : null}
            <View style={[styles.row, !one.is_active && styles.off]}>
              <View style={styles.words}>
                <View style={styles.title}>
                  <Label>{one.name}</Label>
                  <State book={one} />
                </View>
                <Hint>
                  {[one.catalog_name ?? 'No catalog', formatPriceBookValidity(one), pricesOf(one)].join(' · ')}
                </Hint>
              </View>
              {canUpdate ? (
                <View style={styles.title}>
                  <Button
                    size="sm"
                    variant="ghost"
                    title="Edit"
                    accessibilityLabel={`Edit ${one.name}`}
                    onPress={() => setEdited(one)}
                  />
                  <Button
                    size="sm"
                    variant="outline"
                    title="Prices"
                    accessibilityLabel={`Prices of ${one.name}`}
                    onPress={() => openPrices(one)}
                  />
                </View>
              ) : null}
            </View>
          </View>
        ))}
      </CrmListSurface>
      {edited ? (
        <PriceBookEditor
          key={book?.id ?? 'new'}
          storeId={storeId}
          merchantId={merchantId}
          book={book}
          onClose={() => setEdited(null)}
          onSaved={({ name }) => {
            setEdited(null);
            // The book is still the one from this render, although the state was just cleared, so
            // the message can tell an edit from a new book.
            showSuccessToast(book ? `${name} is saved.` : `${name} is there. Its prices come next.`);
            onChanged();
          }}
          onEditPrices={book && (() => openPrices(book))}
          onDelete={book && can('price_books', 'delete') ? () => void remove(book) : undefined}
        />
      ) : null}
    </View>
  );
}

/**
 * A count of 0 gives "no prices yet", 1 gives "1 price", and 12 gives "12 prices".
 */
const pricesOf = ({ price_count: count }: PriceBookRecord) =>
  count === 0 ? 'no prices yet' : `${formatCount(count)} ${count === 1 ? 'price' : 'prices'}`;

/**
 * Null means the book is in force and needs no badge. The order matters: a book that is switched
 * off reads as inactive even when its dates have passed.
 */
function stateOf({ is_active, valid_from, valid_to }: PriceBookRecord): [string, BadgeTone] | null {
  const today = localDateString();
  if (!is_active) return ['Inactive', 'neutral'];
  // Dates are compared as text, which follows the calendar as long as they are written year first
  // with padded months and days. The comparison is strict, so a book whose last day is today isn't
  // expired until tomorrow. Without an end date it never expires.
  if (valid_to && valid_to < today) return ['Expired', 'warning'];
  // A book that starts today has started, and one without a start date has no beginning to wait
  // for.
  return valid_from && valid_from > today ? ['Not started', 'neutral'] : null;
}

function State({ book }: { book: PriceBookRecord }) {
  // The empty list stands in for null, so the label comes out undefined and no badge is drawn.
  const [label, tone] = stateOf(book) ?? [];
  return label ? <StatusBadge label={label} tone={tone} /> : null;
}

/**
 * The words ask for a width of 200 before they grow, so on a narrow screen the buttons wrap
 * beneath them.
 */
const styles = StyleSheet.create({
  section: { gap: 12 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  grow: { flexGrow: 1, flexShrink: 1, flexBasis: 140 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, padding: 14 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 200, gap: 2 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  off: { opacity: OPACITY.readOnly },
});
