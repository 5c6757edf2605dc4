import { useEffect, useState } from 'react';
import { useIntakeDraft } from '@/components/intake/use-intake-draft';
import { createIntakeCapture, type IntakeCapture } from '@/services/catalog/intake/capture';
import type { KeptDraft } from '@/services/catalog/intake/kept-draft';
import { followPhotoJobs } from '@/services/catalog/intake/photo-jobs';

export interface ProductCapture {
  draft: KeptDraft;
  photos: IntakeCapture;
  /** Why the reading can't be followed; empty when all is well. */
  problem: string;
  /** The product has what it needs of its photos: the next one begins without them. */
  empty(): Promise<void>;
}

/** The photos of the product that is being made. They are there again if it wasn't finished. */
export function useProductCapture(
  scope: string | null,
  access: { merchantId: string; storeId: string },
): ProductCapture | null {
  const draft = useIntakeDraft(scope);
  const [photos, setPhotos] = useState<{ of: KeptDraft; capture: IntakeCapture } | null>(null);
  const [problem, setProblem] = useState('');
  const { merchantId, storeId } = access;
  useEffect(() => {
    if (!draft) return;
    const capture = createIntakeCapture(draft);
    const ends = [
      capture.run({ merchantId, storeId, canUploadMedia: true, canReadMedia: true }),
      followPhotoJobs(draft, { merchantId, storeId }, setProblem),
    ];
    setPhotos({ of: draft, capture });
    return () => {
      for (const end of ends) end();
    };
  }, [draft, merchantId, storeId]);
  if (!draft || photos?.of !== draft) return null;
  const { capture } = photos;
  return {
    draft,
    photos: capture,
    problem,
    empty: () => capture.removeRows(draft.latest().rows.flatMap((row) => (row.capture ? [row.id] : []))),
  };
}
