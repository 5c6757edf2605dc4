import { router } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useIsInFront } from '@/components/data';
import { type KeptKey, useAttempt } from '@/components/data/use-attempt';
import { useStoreTimezone } from '@/components/dates';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useRouteText } from '@/components/stock/use-route-text';
import { type DraftLine, isFilled, lineCountLabel, NO_PLACE_REASON, type PostedBefore } from '@/lib/stock/workspace';
import { subscribeToAppState } from '@/platform/app/app-state';
import {
  keepDocument,
  keptDocumentName,
  keptDocuments,
  leaveKeptDocuments,
  loadKeptDocument,
  writeKeptDocuments,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { isBeingSaved, type Typed, useSingleSave } from './hooks';

/** Where a document books. */
export interface KeptPlace {
  id: string;
  name?: string;
  /** The other end of a transfer. */
  toId?: string;
  /** The outlet's day on which somebody last worked there. */
  day?: string;
  /** When a person chose it, in milliseconds. */
  chosenAt?: number;
}

/**
 * Whether a document stays at its own place while its page shows another one. What is typed keeps its place. A form that holds
 * nothing typed remembers it for that day, and gives way only to a place that a person has chosen on a page since.
 */
export function whichPlace(
  own: Pick<KeptPlace, 'day' | 'chosenAt'> & { lines: number; hasText?: boolean },
  page: Pick<KeptPlace, 'chosenAt'> & { isLeading?: boolean },
  today: string,
): 'own' | 'page' | 'ask' {
  const isTyped = own.lines > 0 || own.hasText;
  if (!isTyped && own.day !== today) return 'page';
  if (page.isLeading && own.lines > 0) return 'ask';
  const isFree = page.isLeading || !(isTyped || own.chosenAt);
  return isFree && (page.chosenAt ?? 0) > (own.chosenAt ?? 0) ? 'page' : 'own';
}

export interface KeptContent<Line = DraftLine, Posted = PostedBefore> extends Typed<Line> {
  place?: KeptPlace | null;
  posted?: Posted | null;
}

interface Options<Content> {
  /** Without one it goes with its screen. */
  kind: string | null;
  begin(): Content;
  /** The place that its page shows. */
  page: KeptPlace | null | undefined;
  hasText?(document: Content): boolean;
  isFilled?(line: DraftLine): boolean;
}

/**
 * What is typed into a count, a delivery or a transfer. It belongs to the outlet and the person, not to a screen, so that
 * looking something up, a second screen and a restart find it as it was.
 */
export function useKeptDocument<Content extends KeptContent<DraftLine, object>>(options: Options<Content>) {
  const { kind, begin, page } = options;
  const today = useBusinessToday(useStoreTimezone(useAuthStore((auth) => auth.selectedStore?.id)));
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

  const filledIn = ({ lines }: Content) => lines.filter(options.isFilled ?? isFilled).length;
  const inPlace = (content: Content): Content => {
    const form = { ...content.place, lines: filledIn(content), hasText: options.hasText?.(content) };
    const isOwn = content.place && whichPlace(form, { ...page }, today) === 'own';
    const place = isOwn ? content.place : page && { id: page.id, name: page.name, toId: page.toId };
    return { ...content, place: place && { ...place, day: today } };
  };
  const content = inPlace({ ...own, ...kept });
  const filled = filledIn(content);
  const stored = () => ({ ...own, ...(name && keptDocuments.getState()[name]) });
  const now = () => inPlace(stored());
  const change = (edit: (document: Content) => Partial<Content> | Partial<KeptContent>) => {
    if (name) keepDocument(name, { ...stored(), ...edit(now()) });
    else setOwn((content) => ({ ...content, ...edit(inPlace(content)) }));
  };
  /** For what a person does: it belongs to the place that they see, and nothing changes under a save. */
  const edit: typeof change = (edit) => {
    if (!isBeingSaved(name)) change((now) => ({ place: now.place, ...edit(now) }));
  };
  /** Begins the next one, with what is left of this one. */
  const clear = (left: Partial<Content> | Partial<KeptContent> = {}) => {
    if (name) keepDocument(name, Object.keys(left).length > 0 ? left : null);
    setOwn({ ...begin(), ...(name ? null : left) });
  };
  const attempt = useAttempt(keyIn({ now, change }));
  const choose = (ends: Partial<KeptPlace>, chosenAt = Date.now()) =>
    edit(({ place }) => ({ place: { id: '', ...place, name: undefined, ...ends, day: today, chosenAt } }));
  return {
    ...saving,
    isLoading: kept === undefined,
    content,
    isEmpty: filled === 0,
    dismissPosted: () => edit(() => ({ posted: null })),
    now,
    change,
    edit,
    choose,
    clear,
    discard: async (what: string, lines = filled) => {
      const message = `What was typed on ${lineCountLabel(lines)} will be lost.`;
      const options = { confirmText: 'Discard', destructive: true };
      if (await confirm(`Discard this ${what}?`, message, options)) clear({ place: now().place });
    },
    /** Another page leads to that place. False where the person goes on with what is typed for their own. */
    leadTo: async ({ id, name }: KeptPlace, [what, here, there]: Leading['words']): Promise<boolean> => {
      const { place } = now();
      if (place?.id === id) return true;
      // Only a warehouse's page shows one that nobody chose.
      const leading = { chosenAt: page?.chosenAt ?? Number.POSITIVE_INFINITY, isLeading: true };
      const way = whichPlace({ ...place, lines: filled }, leading, today);
      if (way === 'ask') {
        const message = `${here}, with ${lineCountLabel(filled)}. ${there} ${name} discards it.`;
        const options = { confirmText: 'Discard it', cancelText: 'Go on with it', destructive: true };
        if (!(await confirm(`A ${what} is in progress`, message, options))) return false;
        clear();
      }
      if (way !== 'own') choose({ id, name }, 0);
      return true;
    },
    /** Its key is written first, so that it outlasts a crash. */
    attempt: <Result>(save: (key: string) => Promise<Result>) =>
      attempt(async (key) => {
        await writeKeptDocuments();
        return save(key);
      }),
  };
}

/** The key of the document's attempt lies in it. */
const keyIn = (document: {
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

interface Leading {
  isReady: boolean;
  places: readonly KeptPlace[];
  /** "count", "On Depot" and "Counting" */
  words: readonly [what: string, here: string, there: string];
  begin?(): void;
  take?(productId: string): void;
}

/** Another screen leads to a document with a place or a product, also while it is open. */
export function useLeadingPage(
  { isSaving, leadTo }: Pick<ReturnType<typeof useKeptDocument>, 'isSaving' | 'leadTo'>,
  { isReady, places, words, begin, take }: Leading,
): void {
  const [placeId, productId] = [useRouteText('placeId'), useRouteText('productId')];
  const isInFront = useIsInFront();
  const isLed = isReady && !isSaving && isInFront && Boolean(placeId || productId);
  const follow = useEffectEvent(async () => {
    // A reload must not lead there again: by then something else may have been chosen.
    router.setParams({ placeId: undefined, productId: undefined });
    const place = places.find(({ id }) => id === placeId);
    if (placeId && !place) return showErrorToast(NO_PLACE_REASON);
    begin?.();
    if ((!place || (await leadTo(place, words))) && productId) take?.(productId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address leads elsewhere
  useEffect(() => {
    if (isLed) void follow();
  }, [isLed, placeId, productId]);
}
