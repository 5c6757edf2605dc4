import { useId, useState } from 'react';
import { create } from 'zustand';
import { showErrorToast } from '@/components/overlays/toast';
import { newId } from '@/lib/ids';
import { type DraftLine, withScan } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';

/** Its key holds since the first line, so that a second tab that finds these lines saves the same document. */
export interface Typed<Line> {
  lines: readonly Line[];
  key: string | null;
}

interface TypedDocument<Line> {
  content: { lines: readonly Line[] };
  edit(change: (now: Typed<Line>) => Typed<Line>): void;
}

/** What can be done to a document's lines, of which there is never fewer than one. */
export function useDraftLines<Line extends DraftLine>(
  { content: { lines }, edit }: TypedDocument<Line>,
  newLine: (productId?: string) => Line,
) {
  // The line or the product that is asked for next. Not kept: who comes back to the lines was about to do something else.
  const [next, setNext] = useState({ what: '', isNext: 0 });
  const ask = (what: string) => setNext(({ isNext }) => ({ what, isNext: isNext + 1 }));
  const asked = next.isNext > 0 && lines.find((line) => [line.key, line.productId].includes(next.what));
  const editLines = (change: (lines: readonly Line[]) => readonly Line[]) =>
    edit(({ lines, key }) => ({ lines: change(lines), key: key ?? newId() }));
  const add = (before: (lines: readonly Line[]) => readonly Line[]) => {
    const line = newLine();
    ask(line.key);
    editLines((all) => [...before(all), line]);
  };
  return {
    lines: lines.map((line) => (line === asked ? { ...line, isNext: next.isNext } : line)),
    edit: editLines,
    /** What comes next: the key of a line, or its product. */
    ask,
    add: () => add((all) => all),
    /** Asks for the first product, unless one is there. */
    begin: () => {
      if (!lines.some((line) => line.productId)) add(() => []);
    },
    scan: (productId: string, usualUomId: string) => {
      ask(productId);
      editLines((all) => {
        const there = all.find((line) => line.productId === productId);
        const scanned = withScan(there ?? newLine(productId), usualUomId);
        // Lines without a product make way.
        return there
          ? all.map((line) => (line === there ? scanned : line))
          : [...all.filter((line) => line.productId), scanned];
      });
    },
    change: (changed: Line) =>
      editLines((all) => all.map((line) => (line.key === changed.key ? { ...changed, isNext: undefined } : line))),
    remove: (key: string) =>
      editLines((all) => (all.length > 1 ? all.filter((line) => line.key !== key) : [newLine()])),
  };
}

const useSavings = create<Readonly<Record<string, boolean>>>(() => ({}));

export const isBeingSaved = (name: string | null): boolean => name !== null && useSavings.getState()[name] === true;

/** One save at a time, of a kept document on all its screens, and a word when it throws. */
export function useSingleSave(documentName?: string | null) {
  const own = useId();
  const name = documentName ?? own;
  const isSaving = useSavings((savings) => savings[name] === true);
  const tell = (error: unknown) => showErrorToast(messageOr(error, 'Could not save. Try again.'));
  const once = async (save: () => Promise<void>) => {
    // A second tap can arrive before the button is drawn as busy.
    if (isBeingSaved(name)) return;
    useSavings.setState({ [name]: true });
    await save()
      .catch(tell)
      .finally(() => useSavings.setState({ [name]: false }));
  };
  return { isSaving, once };
}
