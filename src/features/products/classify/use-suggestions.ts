import { useEffect, useRef, useState } from 'react';
import { type ClassificationSuggestion, suggestClassifications } from '@/services/catalog/classification';

/** The rows that come into view together are asked for together. */
const GATHER_MS = 60;
/** The server answers nobody else while it looks. */
const MOST_AT_ONCE = 25;

/** Suggestions for the products in view: each is asked for once, when its card is first drawn. */
export function useSuggestions(storeId: string) {
  const [found, setFound] = useState<Readonly<Record<string, ClassificationSuggestion>>>({});
  const asked = useRef(new Set<string>());
  const waiting = useRef<string[]>([]);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const ask = async () => {
    const ids = waiting.current.splice(0, MOST_AT_ONCE);
    try {
      const suggestions = await suggestClassifications(storeId, ids);
      setFound((last) => ({ ...last, ...Object.fromEntries(suggestions.map((one) => [one.productId, one])) }));
    } catch (error) {
      console.warn('[ClassifyProducts] suggestions failed', error);
    }
    if (waiting.current.length > 0) await ask();
  };
  const want = (productId: string) => {
    if (asked.current.has(productId)) return;
    asked.current.add(productId);
    waiting.current.push(productId);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => void ask(), GATHER_MS);
  };
  return { found, want };
}
