/*
 * Reads a store's price books and shows them with the migration sheet, once the scope hook has
 * settled and the reader has the right. The early returns go in order: no outlet, no right, then
 * no data yet, and the last branch can count on both a store and its books. The same reading is
 * retried when the list below reports a change.
 */
import { useEffect } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { Banner } from '@/components/kit';
import { usePartnersScope } from '@/components/organisation/use-partners-scope';
import { showError } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { listPriceBooks } from '@/services/catalog/price-books';
import { PriceBookBooksSection } from './PriceBookBooksSection';
import { PriceBooksMigrationModal } from './PriceBooksMigrationModal';

/** Price books among what the organisation's outlets share. */
export function PriceBooksSetupSection() {
  const { merchantId, storeId, loading, canReadBooks, canUpdateBooks } = usePartnersScope();
  const isReadable = !loading && storeId && canReadBooks;
  // The key holds the store id, so each store has a reading of its own. The key is null whenever
  // storeId is missing, and the fallback in the callback is there for the type.
  const books = useServerData(isReadable ? `price-books:${storeId}` : null, () => listPriceBooks(storeId ?? ''));
  useEffect(() => {
    if (books.error) showError('Price books', messageOr(books.error, 'Could not load price books.'));
  }, [books.error]);

  if (!loading && !storeId) {
    return (
      <Banner title="Choose an outlet">
        Create an outlet first. Price books are saved against your business, using an outlet for access.
      </Banner>
    );
  }
  if (!loading && !canReadBooks) {
    return <Banner title="No access to price books">Ask a manager or owner to give you price book access.</Banner>;
  }
  if (!storeId || !books.data) {
    return (
      <Loaded from={books} what="the price books">
        {() => null}
      </Loaded>
    );
  }
  return (
    <>
      <PriceBookBooksSection
        storeId={storeId}
        merchantId={merchantId}
        books={books.data}
        canUpdate={canUpdateBooks}
        onChanged={books.retry}
      />
      <PriceBooksMigrationModal storeId={storeId} canManage={canUpdateBooks} />
    </>
  );
}
