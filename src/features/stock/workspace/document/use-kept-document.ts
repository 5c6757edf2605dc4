import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { KeptKey } from '@/components/data/use-attempt';
import { confirm } from '@/components/overlays/alerts';
import { lineCountLabel } from '@/lib/stock/workspace';
import { subscribeToAppState } from '@/platform/app/app-state';
import {
  keepDocument,
  keptDocumentName,
  keptDocuments,
  leaveKeptDocuments,
  loadKeptDocument,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { isBeingSaved, useSingleSave } from './hooks';

/** "On Depot" and "Counting Floor" */
export interface Places {
  here: string;
  next: string;
}

/**
 * What is typed into a count, a delivery or a transfer. It belongs to the outlet and the person, not to a screen, so that
 * looking something up, a second screen and a restart find it as it was. Without a kind it goes with its screen.
 */
export function useKeptDocument<Content extends object>(kind: string | null, begin: () => Content) {
  const name = useAuthStore(({ selectedStore, user }) =>
    kind && selectedStore && user ? keptDocumentName(kind, selectedStore.id, user.id) : null,
  );
  const [own, setOwn] = useState(begin);
  const kept = useStore(keptDocuments, (all) => (name ? all[name] : null));
  const saving = useSingleSave(name);
  useEffect(() => {
    if (name) void loadKeptDocument(name);
  }, [name]);
  useEffect(
    () =>
      subscribeToAppState((state) => {
        if (state !== 'active') void leaveKeptDocuments();
      }),
    [],
  );

  const content: Content = { ...own, ...kept };
  const now = (): Content => ({ ...own, ...(name && keptDocuments.getState()[name]) });
  const change = (edit: (content: Content) => Partial<Content>) => {
    if (name) keepDocument(name, { ...now(), ...edit(now()) });
    else setOwn((content) => ({ ...content, ...edit(content) }));
  };
  /** Begins the next one, with what is left of this one. */
  const clear = (left: Partial<Content> = {}) => {
    if (name) keepDocument(name, Object.keys(left).length > 0 ? left : null);
    setOwn({ ...begin(), ...(name ? null : left) });
  };
  return {
    ...saving,
    isLoading: kept === undefined,
    content,
    now,
    change,
    /** For what a person does: nothing changes under a save. */
    edit: (edit: (content: Content) => Partial<Content>) => {
      if (!isBeingSaved(name)) change(edit);
    },
    clear,
    discard: async (what: string, lines: number, left?: Partial<Content>) => {
      const message = `What was typed on ${lineCountLabel(lines)} will be lost.`;
      if (await confirm(`Discard this ${what}?`, message, { confirmText: 'Discard', destructive: true })) clear(left);
    },
    /** Begins one for another place: at once where this one has no lines, else only if the person lets them go. */
    giveWay: async (what: string, lines: number, { here, next }: Places, begin: () => void) => {
      if (lines > 0) {
        const message = `${here}, with ${lineCountLabel(lines)}. ${next} discards it.`;
        const options = { confirmText: 'Discard it', cancelText: 'Go on with it', destructive: true };
        if (!(await confirm(`A ${what} is in progress`, message, options))) return;
        clear();
      }
      begin();
    },
  };
}

/** The key of the document's attempt lies in it. */
export const keyOfDocument = (document: {
  now(): { key: string | null };
  change(edit: () => { key: string | null }): void;
}): KeptKey => ({
  get current() {
    return document.now().key;
  },
  set current(key) {
    if (key !== document.now().key) document.change(() => ({ key }));
  },
});
