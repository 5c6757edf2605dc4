import { useEffect, useEffectEvent, useState } from 'react';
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

export function useOutletConfiguration(merchantId: string, storeId: string) {
  const [saved, setSaved] = useState<OutletConfiguration | null>(null);
  const [edited, setEdited] = useState<OutletConfiguration | null>(null);
  const [isSavedSure, setIsSavedSure] = useState(true);
  const [closure, setClosure] = useState<OutletClosure['status']>('open');
  const [error, setError] = useState<string | null>(null);

  /** What was edited since that copy stays, unsaved; without one, nothing does. */
  const load = async (since?: OutletConfiguration) => {
    const [outlet, closing] = await Promise.all([
      hydrateOutlet(merchantId, storeId),
      getOutletClosure(storeId).catch(() => null),
    ]);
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

  /** Gives whether it was saved: the person may think better of it. */
  const save = async (rights: OutletRights, after = edited): Promise<boolean> => {
    if (!saved || !after) return false;
    let isSaved = false;
    try {
      isSaved = await saveWithQuestions({ merchantId, before: saved, after, ...rights });
      return isSaved;
    } finally {
      // Where it failed or was broken off, part of it may hold. "Discard" goes back to that, not to what was before.
      await load(isSaved ? after : saved).catch(() => (isSaved ? setSaved(after) : setIsSavedSure(false)));
    }
  };

  const discard = () => {
    setEdited(isSavedSure ? saved : null);
    if (!isSavedSure) void loadOrTell();
  };

  const isDirty = saved !== edited && JSON.stringify(saved) !== JSON.stringify(edited);
  useLeaveQuestion({ isAsked: isDirty, message: OUTLET_UNSAVED, drop: discard });
  return {
    saved,
    edited,
    closure,
    setClosure,
    error,
    isDirty,
    load,
    loadOrTell,
    save,
    discard,
    set: (parts: Partial<OutletConfiguration>) => setEdited((present) => present && { ...present, ...parts }),
    change: (form: Partial<OutletForm>) =>
      setEdited((present) => present && { ...present, form: { ...present.form, ...form } }),
  };
}

export const OUTLET_UNSAVED = 'This outlet has changes that aren’t saved yet.';
