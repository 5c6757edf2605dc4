import { useId, useState } from 'react';
import { create } from 'zustand';
import { showErrorToast } from '@/components/overlays/toast';
import { addBaseQuantities } from '@/lib/quantities/base';
import { type DraftLine, emptyDraftLine } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';

type Lines = readonly DraftLine[];

/** What can be done to a document's lines, of which there is never fewer than one. `edit` changes those of now. */
export function useDraftLines(lines: Lines, edit: (change: (lines: Lines) => Lines) => void) {
  // The line or the product that is asked for next. Not kept: who comes back to the lines was about to do something else.
  const [next, setNext] = useState({ what: '', isNext: 0 });
  const ask = (what: string) => setNext(({ isNext }) => ({ what, isNext: isNext + 1 }));
  const add = (before: (lines: Lines) => Lines) => {
    const line = emptyDraftLine();
    ask(line.key);
    edit((all) => [...before(all), line]);
  };
  return {
    lines: lines.map((line) =>
      [line.key, line.productId].includes(next.what) && next.isNext > 0 ? { ...line, isNext: next.isNext } : line,
    ),
    add: () => add((all) => all),
    /** Asks for the first product, unless one is there. */
    begin: () => {
      if (!lines.some((line) => line.productId)) add(() => []);
    },
    /** One more of the unit. How many there are is what is typed next. */
    scan: (productId: string, uomId: string) => {
      ask(productId);
      edit((all) => withOneMore(all, productId, uomId));
    },
    change: ({ isNext: _, ...line }: DraftLine) => edit((all) => all.map((one) => (one.key === line.key ? line : one))),
    remove: (key: string) =>
      edit((all) => (all.length > 1 ? all.filter((one) => one.key !== key) : [emptyDraftLine()])),
  };
}

function withOneMore(lines: Lines, productId: string, uomId: string): Lines {
  const there = lines.find((line) => line.productId === productId);
  const { qtyByUom, ...line } = there ?? emptyDraftLine(productId);
  const more = { ...line, qtyByUom: { ...qtyByUom, [uomId]: addBaseQuantities([qtyByUom[uomId], 1]) } };
  // Lines without a product make way.
  return there ? lines.map((one) => (one === there ? more : one)) : [...lines.filter((one) => one.productId), more];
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
