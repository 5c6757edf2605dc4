import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import type { OutletConfiguration, OutletForm, OutletSection } from '@/lib/organisation/outlet-form';
import { withEdits } from '@/lib/organisation/outlet-parts';
import type { GateRole } from '@/lib/permissions/roles';
import { messageOr } from '@/lib/values/error-message';
import {
  getOutletClosure,
  hydrateOutlet,
  type OutletClosure,
  type OutletLibrary,
} from '@/services/organisation/outlets';
import { saveWithQuestions } from './save';

/** What the tabs of one outlet work on. Nothing is saved until the person says so. */
export interface OutletEditor {
  merchantId: string;
  storeId: string;
  saved: OutletConfiguration;
  edited: OutletConfiguration;
  form: OutletForm;
  isDirty: boolean;
  closure: OutletClosure['status'];
  library: OutletLibrary;
  change: (form: Partial<OutletForm>) => void;
  /** For the lists beside the form. */
  set: (parts: Partial<OutletConfiguration>) => void;
  isRead: (section: OutletSection) => boolean;
  reload: () => void;
  rights: OutletRights;
}

export interface OutletRights {
  canUpdateSettings: boolean;
  isOutletOwner: boolean;
  canEditPayoutNumber: boolean;
  canClose: boolean;
  canEditProducts: boolean;
  gateRole: GateRole;
}

/** Undefined takes the choice back. */
export type ChoosePartnerBook = (partnerId: string, bookId: string | null | undefined) => void;

export function useOutletConfiguration(merchantId: string, storeId: string) {
  const [saved, setSaved] = useState<OutletConfiguration | null>(null);
  const [edited, setEdited] = useState<OutletConfiguration | null>(null);
  const [isSavedSure, setIsSavedSure] = useState(true);
  const [closure, setClosure] = useState<OutletClosure['status']>('open');
  const [error, setError] = useState<string | null>(null);

  const [isCatchingUp, setIsCatchingUp] = useState(false);
  const latest = useRef(0);

  /** What was edited since that copy stays, unsaved; without one, nothing does. Only the newest reading counts. */
  const load = async (since?: OutletConfiguration) => {
    latest.current += 1;
    const round = latest.current;
    const [outlet, closing] = await Promise.all([
      hydrateOutlet(merchantId, storeId),
      getOutletClosure(storeId).catch(() => null),
    ]);
    if (round !== latest.current) return;
    // What was read before stays, with what was edited of it.
    if (since && outlet.unread.some((section) => !since.unread.includes(section)))
      throw new Error('Part of this outlet couldn’t be read again.');
    setSaved(outlet);
    setIsSavedSure(true);
    setEdited((present) => (since && present ? withEdits(outlet, { saved: since, edited: present }) : outlet));
    if (closing) setClosure(closing.status);
  };
  const loadOrTell = async () => {
    setError(null);
    await load().catch((failure) => setError(messageOr(failure, 'Could not load outlet.')));
  };
  const loadFirst = useEffectEvent(loadOrTell);
  useEffect(() => void loadFirst(), []);

  // Other pages set up what this one chooses from, and a warehouse may serve an outlet from its first moment.
  const readAgain = useEffectEvent(() => {
    if (saved) void load(saved).catch((failure) => console.warn('[Outlet] Could not read it again', failure));
  });
  const isInFront = useIsInFront();
  const wasAway = useRef(false);
  useEffect(() => {
    if (isInFront && wasAway.current) readAgain();
    wasAway.current = !isInFront;
  }, [isInFront]);

  /** Gives whether it was saved: the person may think better of it. */
  const save = async (rights: OutletRights, after = edited): Promise<boolean> => {
    if (!saved || !after) return false;
    let [hasBegun, isSaved] = [false, false];
    const onBegun = () => {
      hasBegun = true;
    };
    try {
      isSaved = await saveWithQuestions({ merchantId, before: saved, after, ...rights, onBegun });
      if (isSaved) setSaved(after);
      return isSaved;
    } finally {
      // The person is told meanwhile how it went.
      if (hasBegun) void catchUp(isSaved ? after : saved, isSaved);
    }
  };

  /** Where a save failed or was broken off, part of it may hold. "Discard" goes back to that, not to what was before. */
  const catchUp = async (since: OutletConfiguration, isSure: boolean) => {
    setIsCatchingUp(true);
    await load(since).catch(() => setIsSavedSure(isSure));
    setIsCatchingUp(false);
  };

  const discard = () => {
    setEdited(isSavedSure ? saved : null);
    if (!isSavedSure) void loadOrTell();
  };

  const choosePartnerBook: ChoosePartnerBook = (partnerId, bookId) =>
    setEdited((present) => {
      if (!present) return present;
      const { [partnerId]: _earlier, ...others } = present.partnerBooks;
      return { ...present, partnerBooks: bookId === undefined ? others : { ...others, [partnerId]: bookId } };
    });

  const isDirty = saved !== edited && JSON.stringify(saved) !== JSON.stringify(edited);
  useLeaveQuestion({ isAsked: isDirty, message: OUTLET_UNSAVED, drop: discard });
  return {
    saved,
    edited,
    closure,
    setClosure,
    error,
    isDirty,
    /** After a save: the next one begins from what the server has. */
    isCatchingUp,
    load,
    loadOrTell,
    save,
    discard,
    choosePartnerBook,
    set: (parts: Partial<OutletConfiguration>) => setEdited((present) => present && { ...present, ...parts }),
    change: (form: Partial<OutletForm>) =>
      setEdited((present) => present && { ...present, form: { ...present.form, ...form } }),
  };
}

/** For somebody who may look at an outlet's settings and not change them: what they type would never be saved. */
export const readOnly = { change: () => {}, set: () => {} };

export const OUTLET_READ_ONLY = 'Ask the owner or a manager to change these settings.';

export const OUTLET_UNSAVED = 'This outlet has changes that aren’t saved yet.';
