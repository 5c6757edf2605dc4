import { useEffect, useEffectEvent, useState } from 'react';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { CERTAIN_MATCH, type TaxonomyMatch } from '@/lib/catalog/taxonomy/matching';
import {
  cancelAiTaxonomyFallback,
  classifyProductName,
  scheduleAiTaxonomyFallback,
} from '@/services/catalog/classification';

const PAUSE_MS = 280;

interface Suggesting {
  name: string;
  storeId: string | null;
  /** The person has chosen, or something else says that nothing is to be suggested. */
  isSuppressed: boolean;
  /** A first answer, and where that is weak perhaps a second. */
  onMatch(match: TaxonomyMatch | null): void;
}

/** Looks for the category that a product's name fits. True while it does. */
export function useCategorySuggestion({ name, storeId, isSuppressed, onMatch }: Suggesting): boolean {
  const { isOnline } = useNetworkStatus();
  const [isSuggesting, setIsSuggesting] = useState(false);
  const tell = useEffectEvent(onMatch);
  useEffect(() => {
    if (!isOnline || isSuppressed || name.trim().length < 3) return;
    let isCurrent = true;
    setIsSuggesting(true);
    const suggest = async () => {
      const match = await classifyProductName(name, { storeId }).catch(() => null);
      if (!isCurrent) return;
      tell(match);
      setIsSuggesting(false);
      const confidence = match?.confidence ?? 0;
      if (!storeId || confidence >= CERTAIN_MATCH) return;
      scheduleAiTaxonomyFallback(storeId, name, (better) => {
        if (isCurrent && better && better.confidence > confidence) tell(better);
      });
    };
    const timer = setTimeout(() => void suggest(), PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
      cancelAiTaxonomyFallback();
      setIsSuggesting(false);
    };
  }, [name, storeId, isOnline, isSuppressed]);
  return isSuggesting;
}
