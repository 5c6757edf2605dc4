import { useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { type DraftLine, emptyDraftLine } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';

/** A document's lines: never fewer than one. */
export function useDraftLines(productId?: string) {
  const [lines, setLines] = useState(() => [emptyDraftLine(productId)]);
  return {
    lines,
    add: () => setLines((all) => [...all, { ...emptyDraftLine(), isNext: true }]),
    /** Asks for the first product, unless one is there. */
    begin: () =>
      setLines((all) => (all.some((line) => line.productId) ? all : [{ ...emptyDraftLine(), isNext: true }])),
    /** Lines without a product make way for it. */
    append: (line: DraftLine) => setLines((all) => [...all.filter(({ productId }) => productId), line]),
    change: (line: DraftLine) => setLines((all) => all.map((one) => (one.key === line.key ? line : one))),
    remove: (key: string) =>
      setLines((all) => (all.length > 1 ? all.filter((one) => one.key !== key) : [emptyDraftLine()])),
    clear: () => setLines([emptyDraftLine()]),
  };
}

/** One save at a time, and a word when it throws. */
export function useSingleSave() {
  const [isSaving, alone] = useOneAtATime();
  const tell = (error: unknown) => showErrorToast(messageOr(error, 'Could not save. Try again.'));
  return { isSaving, once: (save: () => Promise<void>) => alone(() => save().catch(tell)) };
}
