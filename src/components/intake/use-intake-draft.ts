import { useEffect, useState, useSyncExternalStore } from 'react';
import { type CaptureAccess, createIntakeCapture, type IntakeCapture } from '@/services/catalog/intake/capture';
import { type DraftView, type KeptDraft, keepIntakeDraft } from '@/services/catalog/intake/kept-draft';

/** Opens the draft of that scope while the caller is mounted, and takes it from whatever screen had it. */
export function useIntakeDraft(scope: string | null, currency?: string): KeptDraft | null {
  const [draft, setDraft] = useState<KeptDraft | null>(null);
  useEffect(() => {
    if (!scope) return;
    const kept = keepIntakeDraft(scope, currency);
    setDraft(kept);
    return () => {
      kept.close();
      setDraft(null);
    };
  }, [scope, currency]);
  return draft?.scope === scope ? draft : null;
}

export const useDraftView = (draft: KeptDraft): DraftView => useSyncExternalStore(draft.subscribe, draft.view);

/** The camera's work on a draft: photos move on while the caller is mounted. */
export function useIntakeCapture(draft: KeptDraft, access: CaptureAccess): IntakeCapture {
  const [capture] = useState(() => createIntakeCapture(draft));
  useCaptureQueue(capture, access);
  return capture;
}

export function useCaptureQueue(capture: IntakeCapture, access: CaptureAccess): void {
  const { merchantId, storeId, canUploadMedia, canReadMedia } = access;
  useEffect(
    () => capture.run({ merchantId, storeId, canUploadMedia, canReadMedia }),
    [capture, merchantId, storeId, canUploadMedia, canReadMedia],
  );
}

export const useCaptureStatus = (capture: IntakeCapture) => useSyncExternalStore(capture.subscribe, capture.status);
