/*
 * Asks the server, for people who may manage price books, whether a store still needs to hear
 * about the move to catalogs, and shows a sheet of up to three steps if so. The status read by the
 * effect decides whether the sheet opens and supplies the counts in its texts. Finishing the last
 * step tells the server, while closing the sheet earlier just hides it.
 */
import { useEffect, useState } from 'react';
import { Button, Sheet } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import {
  dismissPriceBooksMigration,
  getPriceBooksMigrationStatus,
  type PriceBooksMigrationStatus,
} from '@/services/catalog/price-books';

interface PriceBooksMigrationModalProps {
  storeId: string;
  canManage: boolean;
}

/** Tells an organisation with older price books, once, that they belong to catalogs now. */
export function PriceBooksMigrationModal({ storeId, canManage }: PriceBooksMigrationModalProps) {
  const [status, setStatus] = useState<PriceBooksMigrationStatus | null>(null);
  const [isOpen, setOpen] = useState(false);
  const [step, setStep] = useState<1 | 2 | 3>(1);

  useEffect(() => {
    if (!canManage) return;
    // A reply that comes after the store has changed or the sheet has gone is dropped, so one
    // store's status can't show under another.
    let isCurrent = true;
    getPriceBooksMigrationStatus(storeId).then(
      (found) => {
        if (!isCurrent) return;
        setStatus(found);
        setOpen(found.needs_attention && !found.complete);
      },
      // It is asked for again the next time.
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [storeId, canManage]);
  if (!status || !isOpen) return null;

  const books = status.books_needing_catalog_review.length;
  const outlets = status.outlets_summary.filter(({ partner_books }) => partner_books > 0).length;
  const finish = async () => {
    // A failed dismissal is swallowed and the sheet still closes, so nobody is held on the last
    // step by a lost connection.
    await dismissPriceBooksMigration(storeId).then(setStatus, () => {});
    setOpen(false);
  };
  const pages = {
    1: {
      title: 'Price books update',
      text: 'Books are tied to a catalog. Partner assignment moved to Outlets → Partnership. We already moved your existing setup.',
      // With 0 books to look at, step 1 goes straight to step 3; with 2 books, step 2 comes
      // between.
      next: () => setStep(books > 0 ? 2 : 3),
    },
    2: {
      title: 'Review catalogs',
      text: `${books} book(s) may need a catalog check in Setup.`,
      next: () => setStep(3),
    },
    3: {
      title: 'Check outlets',
      text: `${outlets} outlet(s) have partner books. Open Outlets → Price books to enable books, then Outlets → Partnership to confirm assignments.`,
      next: () => void finish(),
    },
  };
  const { title, text, next } = pages[step];
  return (
    <Sheet visible title={title} onClose={() => setOpen(false)}>
      <Hint>{text}</Hint>
      <Button title={step === 3 ? 'Done' : 'Continue'} onPress={next} style={{ marginTop: 16 }} />
    </Sheet>
  );
}
