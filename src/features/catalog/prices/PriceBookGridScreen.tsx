/*
 * Finds the price book named in the route and opens a price session on it. The outlet's books are
 * loaded only once merchant, outlet and the right to update are known. The record found is then
 * kept as a starting point, and `BookGrid` builds its session from it and follows the book from
 * there.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { usePartnersScope } from '@/components/organisation/use-partners-scope';
import { ReportScreenLayout } from '@/components/report';
import { routeText } from '@/lib/catalog/product-context';
import { PRICE_BOOKS_SETUP_HREF } from '@/lib/navigation/route-tables';
import { formatPriceBookValidity } from '@/lib/pricing/price-book-form';
import { listPriceBooks, type PriceBookRecord } from '@/services/catalog/price-books';
import { bookPrices } from './editors';
import { PriceSessionPages } from './PriceSessionPages';
import { PriceSession } from './price-session';

const TITLE = 'Book prices';

/** What a price book asks for each unit of its catalog. */
export function PriceBookGridScreen() {
  const bookId = routeText(useLocalSearchParams().bookId);
  const onLeave = useSafeBackHandler(PRICE_BOOKS_SETUP_HREF);
  const { merchantId, storeId, loading, canUpdateBooks } = usePartnersScope();
  // One null stands for everything that may be lacking, so the loading and drawing below need to
  // test only this.
  const at = merchantId && storeId && canUpdateBooks ? { merchantId, storeId, bookId } : null;
  const books = useServerData(at && `price-books:${at.storeId}`, () =>
    at ? listPriceBooks(at.storeId) : Promise.reject(new Error('No outlet')),
  );
  // Read once: the grid's answers bring the book as it is later.
  const [first, setFirst] = useState<PriceBookRecord | null>(null);
  const found = books.data?.find(({ id }) => id === bookId);
  // Setting state while drawing is allowed here because it ends by itself: on the next pass the
  // ids are equal. A reload that brings the same book again leaves `first` as it was.
  if (found && found.id !== first?.id) setFirst(found);
  // Another outlet or book changes the key, which discards the old session with its edits rather
  // than carrying them over.
  if (at && first) return <BookGrid key={`${at.storeId}:${bookId}`} at={at} book={first} onLeave={onLeave} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onLeave} loading={loading}>
      {at ? (
        <Loaded from={books} what="the price book">
          {() => <EmptyState icon="book-outline" title="This price book is no longer there." />}
        </Loaded>
      ) : (
        <EmptyState
          icon="lock-closed-outline"
          title={storeId ? 'Ask the owner or a manager to change price books.' : 'Create an outlet first.'}
        />
      )}
    </ReportScreenLayout>
  );
}

interface BookGridProps {
  at: { merchantId: string; storeId: string; bookId: string };
  book: PriceBookRecord;
  onLeave(): void;
}

function BookGrid({ at, book: first, onLeave }: BookGridProps) {
  const [book, setBook] = useState(first);
  // Made by a function so that it happens once; a new session at each render would lose what was
  // typed. `setBook` lets the editor pass on a later record, which renews the title and facts
  // without touching the session.
  const [session] = useState(() => new PriceSession(bookPrices(at, setBook)));
  // An active book gives `false` here, which the filter drops along with a missing catalog name,
  // so no stray dots appear between the facts.
  const facts = [book.catalog_name, formatPriceBookValidity(book), !book.is_active && 'inactive'];
  return (
    <PriceSessionPages
      session={session}
      title={book.name}
      about={facts.filter(Boolean).join(' · ')}
      merchantId={at.merchantId}
      catalogId={book.catalog_id ?? ''}
      onLeave={onLeave}
    />
  );
}
