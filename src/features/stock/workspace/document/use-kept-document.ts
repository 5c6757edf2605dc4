import { router } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useIsInFront } from '@/components/data';
import { type KeptKey, useAttempt } from '@/components/data/use-attempt';
import { useNow } from '@/components/dates/use-now';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useRouteText } from '@/components/stock/use-route-text';
import { calendarYmd } from '@/lib/dates/calendar-date';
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
  /** The working day on which somebody was last there. */
  day?: string;
  /** When a person chose it, in milliseconds. */
  chosenAt?: number;
}

/** A stocktake goes on over midnight. */
const NIGHT_ENDS_MS = 4 * 60 * 60_000;

const workdayAt = (ms: number) => calendarYmd(new Date(ms - NIGHT_ENDS_MS));

/**
 * Whether a document stays at its own place while its page shows another one. What is typed keeps its place. A form that holds
 * nothing typed remembers it for that day, and gives way to a place that was chosen on a page unless it was chosen in the form.
 */
export const staysAtItsPlace = (
  own: Pick<KeptPlace, 'day' | 'chosenAt'> & { isTyped?: boolean },
  page: Pick<KeptPlace, 'chosenAt'>,
  today: string,
): boolean => own.isTyped || (own.day === today && Boolean(own.chosenAt || !page.chosenAt));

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
  /** Where another screen may have put a product into a line. */
  isTyped?(line: DraftLine): boolean;
}

/**
 * What is typed into a count, a delivery or a transfer. It belongs to the outlet and the person, not to a screen, so that
 * looking something up, a second screen and a restart find it as it was.
 */
export function useKeptDocument<Content extends KeptContent<DraftLine, object>>(options: Options<Content>) {
  const { kind, begin, page } = options;
  const today = workdayAt(useNow(60_000));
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

  const isTyped = (content: Content) =>
    content.lines.some(options.isTyped ?? (({ productId }) => productId !== '')) || options.hasText?.(content);
  const inPlace = (content: Content, day: string): Content => {
    const form = { ...content.place, isTyped: isTyped(content) };
    const isOwn = content.place && staysAtItsPlace(form, page ?? {}, day);
    const place = isOwn ? content.place : page && { id: page.id, name: page.name, toId: page.toId };
    return { ...content, place: place && { ...place, day } };
  };
  const content = inPlace({ ...own, ...kept }, today);
  const filled = content.lines.filter(options.isTyped ?? isFilled).length;
  const stored = () => ({ ...own, ...(name && keptDocuments.getState()[name]) });
  // Who wakes a device in the morning scans before the page has heard of the new day.
  const now = () => inPlace(stored(), workdayAt(Date.now()));
  const change = (edit: (document: Content) => Partial<Content> | Partial<KeptContent>) => {
    if (name) keepDocument(name, { ...stored(), ...edit(now()) });
    else setOwn((content) => ({ ...content, ...edit(inPlace(content, today)) }));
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
    edit(({ place }) => ({
      place: { id: '', ...place, ...ends, day: workdayAt(Date.now()), chosenAt },
    }));
  /** Whether another one may begin. False where the person goes on with what is typed. */
  const giveWay = async (what: string, here: string, there: string): Promise<boolean> => {
    if (filled === 0) return true;
    const message = `${here}, with ${lineCountLabel(filled)}. ${there} discards it.`;
    const options = { confirmText: 'Discard it', cancelText: 'Go on with it', destructive: true };
    if (!(await confirm(`A ${what} is in progress`, message, options))) return false;
    clear();
    return true;
  };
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
    giveWay,
    /** False where it is kept. What goes on in its place does so only on the day on which somebody was last there. */
    discard: async (what: string, lines = filled, { goesOn = false } = {}): Promise<boolean> => {
      const message = `What was typed on ${lineCountLabel(lines)} will be lost.`;
      const options = { confirmText: 'Discard', destructive: true };
      if (!(await confirm(`Discard this ${what}?`, message, options))) return false;
      clear(goesOn ? { place: stored().place } : {});
      return true;
    },
    /** Another page leads to that place. False where the person goes on with what is typed for their own. */
    leadTo: async ({ id, name }: KeptPlace, [what, here, there]: Leading['words']): Promise<boolean> => {
      const { place } = now();
      if (place?.id === id) return true;
      // That page shows it all the time, and nobody has chosen it since.
      const isOld = page?.id === id && page.chosenAt !== undefined && page.chosenAt <= (place?.chosenAt ?? 0);
      if (filled === 0 && isOld) return true;
      if (!(await giveWay(what, here, `${there} ${name}`))) return false;
      choose({ id, name }, 0);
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

/** Another screen leads to a document with a place, its other end or a product, also while it is open. */
export function useLeadingPage(
  { isSaving, leadTo }: Pick<ReturnType<typeof useKeptDocument>, 'isSaving' | 'leadTo'>,
  { isReady, places, words, begin, take }: Leading,
): void {
  const [placeId, toId, productId] = [useRouteText('placeId'), useRouteText('toId'), useRouteText('productId')];
  const isInFront = useIsInFront();
  const isLed = isReady && !isSaving && isInFront && Boolean(placeId || toId || productId);
  const follow = useEffectEvent(async () => {
    // A reload must not lead there again: by then something else may have been chosen.
    router.setParams({ placeId: undefined, toId: undefined, productId: undefined });
    const place = places.find(({ id }) => id === placeId);
    if (placeId && !place) return showErrorToast(NO_PLACE_REASON);
    begin?.();
    if ((!place || (await leadTo(place, words))) && productId) take?.(productId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address leads elsewhere
  useEffect(() => {
    if (isLed) void follow();
  }, [isLed, placeId, toId, productId]);
}
