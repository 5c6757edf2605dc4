import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { type CodCollectQuote, loadCodCollectQuote } from '@/services/sales/collect';
import {
  BALANCE_UPDATED_NOTE,
  type PrePaymentRefreshResult,
  refreshThenRead,
} from '@/services/sync/pre-payment-refresh';

export const COD_COLLECT_CALLER_COPY_NOTE = 'Amount as of when this order was opened';

export interface QuoteSource {
  saleId: string;
  busy: boolean;
  loadQuote?: (saleId: string) => Promise<CodCollectQuote | null>;
  refresh?: () => Promise<PrePaymentRefreshResult>;
}

interface QuoteState {
  checking: boolean;
  quote: CodCollectQuote | null;
  note: string | null;
}

const CHECKING: QuoteState = { checking: true, quote: null, note: null };

/** What an order still owes, read after a short refresh: the customer may have paid at another till. */
export function useCodCollectQuote({
  saleId,
  busy,
  tappedRef,
  loadQuote = loadCodCollectQuote,
  refresh,
}: QuoteSource & { tappedRef: RefObject<boolean> }) {
  const [state, setState] = useState(CHECKING);
  const newestRead = useRef(0);
  const isBusy = useEffectEvent(() => busy || tappedRef.current);

  const read = useEffectEvent((id: string) => {
    const mine = ++newestRead.current;
    const isCancelled = () => mine !== newestRead.current;
    setState(CHECKING);
    refreshThenRead({
      refresh,
      read: () => loadQuote(id),
      apply: (quote) => setState(({ note }) => ({ checking: false, quote, note })),
      setNote: (note) => setState((before) => ({ ...before, note })),
      isCancelled,
      isBusy: () => isBusy(),
    }).catch(() => {
      if (isCancelled()) return;
      setState(({ note }) => ({
        checking: false,
        quote: null,
        note: [note, COD_COLLECT_CALLER_COPY_NOTE].filter(Boolean).join(' · '),
      }));
    });
  });

  useEffect(() => {
    read(saleId);
    return () => {
      newestRead.current += 1;
    };
  }, [saleId]);

  async function reread(): Promise<void> {
    const mine = ++newestRead.current;
    const quote = await loadQuote(saleId).catch(() => undefined);
    if (quote === undefined || mine !== newestRead.current) return;
    setState((before) => {
      const isSame =
        quote && quote.owedCents === before.quote?.owedCents && quote.pendingCents === before.quote.pendingCents;
      return { checking: false, quote, note: isSame ? before.note : BALANCE_UPDATED_NOTE };
    });
  }

  return { ...state, reread };
}
