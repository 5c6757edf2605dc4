import { useEffect, useEffectEvent, useState } from 'react';
import { confirm } from '@/components/overlays/alerts';
import type { OutletConfiguration, OutletForm, OutletSection } from '@/lib/organisation/outlet-form';
import { messageOr } from '@/lib/values/error-message';
import {
  getOutletClosure,
  hydrateOutlet,
  type OutletClosure,
  type OutletLibrary,
} from '@/services/organisation/outlets';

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
  role: string | null;
}

export function useOutletConfiguration(merchantId: string, storeId: string) {
  const [saved, setSaved] = useState<OutletConfiguration | null>(null);
  const [edited, setEdited] = useState<OutletConfiguration | null>(null);
  const [closure, setClosure] = useState<OutletClosure['status']>('open');
  const [error, setError] = useState<string | null>(null);

  /** What isn't saved yet is dropped, but for what `keep` puts onto the outlet as it is now. */
  const load = async (keep: KeepEdits = (outlet) => outlet) => {
    const [outlet, closing] = await Promise.all([
      hydrateOutlet(merchantId, storeId),
      getOutletClosure(storeId).catch(() => null),
    ]);
    setSaved(outlet);
    setEdited((present) => keep(outlet, present));
    if (closing) setClosure(closing.status);
  };
  const loadOrTell = async () => {
    setError(null);
    await load().catch((failure) => setError(messageOr(failure, 'Could not load outlet.')));
  };
  const loadFirst = useEffectEvent(loadOrTell);
  useEffect(() => void loadFirst(), []);

  const isDirty = saved !== edited && JSON.stringify(saved) !== JSON.stringify(edited);
  return {
    saved,
    edited,
    closure,
    setClosure,
    error,
    isDirty,
    load,
    loadOrTell,
    discard: () => setEdited(saved),
    set: (parts: Partial<OutletConfiguration>) => setEdited((present) => present && { ...present, ...parts }),
    change: (form: Partial<OutletForm>) =>
      setEdited((present) => present && { ...present, form: { ...present.form, ...form } }),
  };
}

/** From the outlet as it is now and what stands on the screen, what shall stand there next. */
type KeepEdits = (outlet: OutletConfiguration, present: OutletConfiguration | null) => OutletConfiguration;

/** What was typed while `sent` was being saved stays, unsaved. */
export const keepLaterEdits =
  (sent: OutletConfiguration): KeepEdits =>
  (fresh, present) =>
    present && present !== sent
      ? { ...withChanges(fresh, sent, present), form: withChanges(fresh.form, sent.form, present.form) }
      : fresh;

const withChanges = <T extends object>(fresh: T, sent: T, present: T): T => ({
  ...fresh,
  ...Object.fromEntries(Object.entries(present).filter(([key, value]) => sent[key as keyof T] !== value)),
});

export const askToDrop = (): Promise<boolean> =>
  confirm('Leave without saving?', 'This outlet has changes that aren’t saved yet.', {
    confirmText: 'Drop changes',
    cancelText: 'Stay',
    destructive: true,
  });
