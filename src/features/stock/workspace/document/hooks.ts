import { useRef, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { type DraftLine, emptyDraftLine } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';

/** A document's lines: never fewer than one. */
export function useDraftLines(productId?: string) {
  const [lines, setLines] = useState(() => [emptyDraftLine(productId)]);
  return {
    lines,
    add: () => setLines((all) => [...all, emptyDraftLine()]),
    change: (line: DraftLine) => setLines((all) => all.map((one) => (one.key === line.key ? line : one))),
    remove: (key: string) =>
      setLines((all) => (all.length > 1 ? all.filter((one) => one.key !== key) : [emptyDraftLine()])),
    clear: () => setLines([emptyDraftLine()]),
  };
}

/** One save at a time: a second tap comes before the button is drawn as busy. */
export function useSingleSave() {
  const isRunning = useRef(false);
  const [isSaving, setIsSaving] = useState(false);
  const once = async (save: () => Promise<void>) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsSaving(true);
    await save().catch((error: unknown) => showErrorToast(messageOr(error, 'Could not save. Try again.')));
    isRunning.current = false;
    setIsSaving(false);
  };
  return { isSaving, once };
}
