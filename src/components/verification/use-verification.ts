/*
 * Holds the verification state of one merchant and carries out each change to it. What the server
 * is known to have sits in `known`, and unsaved typing is laid over it by `useEdits`. Actions run
 * through `attempt`, which turns a failure into an error text and a toast, so callers needn't
 * catch. A successful change is noted locally first; for documents, `afterChange` then reads the
 * merchant again and tells the caller.
 */
import { useState } from 'react';
import { useEdits } from '@/components/data/use-edits';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { changesSince, hasChanges } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { links } from '@/platform/links';
import {
  type BusinessDocument,
  deleteBusinessDocument,
  getBusinessDetail,
  getBusinessDocumentUrl,
  registerBusinessDocument,
  updateBusinessProfile,
} from '@/services/catalog/business-api-service';
import { launchGalleryForImage } from '@/services/documents/image-picking';
import { uploadKycDocument } from '@/services/documents/kyc';
import { ensureMediaLibraryPermissionWithRecovery } from '@/services/documents/permission-recovery';
import { isImageDocument, labelOfKind } from './document-kinds';

type EntityType = 'business' | 'individual';

export interface VerificationStart {
  entityType: EntityType;
  legalName: string | null;
  tin: string | null;
  kycStatus: string;
  documents: readonly BusinessDocument[];
}

interface Profile {
  entityType: EntityType;
  legalName: string;
  tin: string;
}

/**
 * Inputs need strings, so null becomes empty text here; `fieldsOf` turns blank text back into
 * null.
 */
const profileOf = ({ entityType, legalName, tin }: VerificationStart): Profile => ({
  entityType,
  legalName: legalName ?? '',
  tin: tin ?? '',
});

/**
 * The shape that is sent and compared. For a business “ Acme ” becomes “Acme”; for an individual
 * the legal name is null, even if one is still in the form.
 */
const fieldsOf = ({ entityType, legalName, tin }: Profile) => ({
  entity_type: entityType,
  legal_name: (entityType === 'business' && legalName.trim()) || null,
  tin: tin.trim() || null,
});

/**
 * The business profile as it is being edited, its papers, and what is under way with them. `read` is the newest reading:
 * somebody else may save or upload meanwhile.
 */
export function useVerification(merchantId: string, read: VerificationStart, onUpdated?: () => void) {
  // `as` is the text of the reading this state was built from. Notes leave it untouched, so local
  // news stays until a different reading arrives.
  const [known, setKnown] = useState({ ...read, as: JSON.stringify(read) });
  // Setting state while rendering makes React render again straight away, and the condition stops
  // it from looping. Comparing text rather than identity keeps a new object with the same contents
  // from wiping out what was noted since.
  if (known.as !== JSON.stringify(read)) setKnown({ ...read, as: JSON.stringify(read) });
  const { kycStatus, documents } = known;
  // Merges into the latest state, so several notes in a row add up instead of overwriting one
  // another.
  const note = (news: Partial<VerificationStart>) => setKnown((now) => ({ ...now, ...news }));
  const setDocuments = (change: (now: readonly BusinessDocument[]) => readonly BusinessDocument[]) =>
    setKnown((now) => ({ ...now, documents: change(now.documents) }));
  const edits = useEdits<Profile>('The business profile isn’t saved yet.');
  const profile = edits.over(merchantId, profileOf(known));
  const [isSaving, setIsSaving] = useState(false);
  const [uploadingKind, setUploadingKind] = useState<string | null>(null);
  const [previewingId, setPreviewingId] = useState<string | null>(null);
  const [removingId, setRemovingId] = useState<string | null>(null);
  const [preview, setPreview] = useState<{ title: string; url: string } | null>(null);
  const [error, setError] = useState<string | null>(null);

  /** Never fails: a failure is shown, and gives false. */
  async function attempt(failure: string, work: () => Promise<void>): Promise<boolean> {
    setError(null);
    try {
      await work();
      return true;
    } catch (thrown) {
      setError(messageOr(thrown, failure));
      showErrorToast(messageOr(thrown, failure));
      return false;
    }
  }

  /** The change stands, also when the list can't be read again. */
  async function afterChange(message: string): Promise<void> {
    const detail = await getBusinessDetail(merchantId).catch(() => null);
    if (detail?.documents) note({ documents: detail.documents });
    if (detail?.merchant.kyc_status) note({ kycStatus: detail.merchant.kyc_status });
    showSuccessToast(message);
    onUpdated?.();
  }

  async function saveProfile(): Promise<boolean> {
    // Both sides go through `fieldsOf`, so a difference only in outer spaces is no change: the
    // edits are dropped and true comes back without a request.
    const changes = changesSince(fieldsOf(profileOf(known)), fieldsOf(profile));
    if (!hasChanges(changes)) {
      edits.drop(merchantId);
      return true;
    }
    setIsSaving(true);
    const isSaved = await attempt('Failed to save profile', async () => {
      const saved = await updateBusinessProfile(merchantId, changes);
      const entityType: EntityType = saved.entity_type === 'business' ? 'business' : 'individual';
      // The saved values go in as the edits are dropped, so the form shows what the server kept
      // and not the earlier profile.
      note({ entityType, legalName: saved.legal_name ?? null, tin: saved.tin ?? null });
      edits.drop(merchantId);
      if (saved.kyc_status) note({ kycStatus: saved.kyc_status });
      showSuccessToast('Business profile saved');
      onUpdated?.();
    });
    // Reached after a failure too, because `attempt` doesn't throw. The other actions clear their
    // busy marks the same way.
    setIsSaving(false);
    return isSaved;
  }

  async function pickAndUpload(kind: string): Promise<void> {
    setUploadingKind(kind);
    await attempt('Upload failed', async () => {
      // Thrown inside `attempt`, so it is shown like any other failure, and before the gallery
      // opens.
      if (profile.entityType === 'business' && !profile.legalName.trim()) {
        throw new Error('Enter the registered legal name before uploading business documents.');
      }
      // Side by side: a browser opens its file dialog only for a few seconds after the tap.
      const [picked] = await Promise.all([pickImage(), saveProfile()]);
      // Choosing nothing is no failure: the upload ends quietly, though the profile may have been
      // saved.
      if (!picked) return;
      const { fileName, mimeType } = picked;
      const upload = await uploadKycDocument(merchantId, picked.uri, kind, { fileName, mimeType });
      const { document } = await registerBusinessDocument(merchantId, {
        doc_type: kind,
        file_key: upload.path,
        original_filename: fileName,
        mime_type: mimeType,
      });
      // The server's answer comes first, then what the picker reported, then the name from the
      // upload.
      const added = {
        id: document.id,
        doc_type: kind,
        status: document.status || 'pending',
        original_filename: document.original_filename ?? fileName ?? upload.fileName,
        mime_type: document.mime_type ?? mimeType ?? null,
      };
      // Takes the place of earlier documents of the same kind. An operating permit stays in the
      // list when a registration is added, but `documentOfKind` then prefers the registration.
      setDocuments((known) => [added, ...known.filter(({ doc_type }) => doc_type !== kind)]);
      // Noted before the merchant is read again, so the status is right even if that reading
      // fails.
      note({ kycStatus: 'pending' });
      await afterChange('Document submitted for review');
    });
    setUploadingKind(null);
  }

  async function previewDocument(document: BusinessDocument): Promise<void> {
    if (!document.id) return showErrorToast('Document is not ready to preview yet. Refresh and try again.');
    setPreviewingId(document.id);
    await attempt('Failed to open document', async () => {
      const { url } = await getBusinessDocumentUrl(merchantId, document.id);
      // Images open in the panel's sheet by way of `preview`; anything else is passed to the
      // platform to open.
      if (isImageDocument(document))
        setPreview({ title: document.original_filename ?? labelOfKind(document.doc_type), url });
      else if (await links.canOpen(url)) await links.open(url);
      else throw new Error('Could not open this document.');
    });
    setPreviewingId(null);
  }

  async function removeDocument({ id }: BusinessDocument): Promise<void> {
    setRemovingId(id);
    await attempt('Failed to remove document', async () => {
      const { kyc_status } = await deleteBusinessDocument(merchantId, id);
      setDocuments((known) => known.filter((document) => document.id !== id));
      // Removing a document can change the overall status, so the one in the server's answer is
      // taken over.
      note({ kycStatus: kyc_status });
      await afterChange('Document removed');
    });
    setRemovingId(null);
  }

  return {
    ...{ profile, isEdited: edits.isUnsaved, kycStatus, documents, error, preview },
    ...{ isSaving, uploadingKind, previewingId, removingId },
    ...{ saveProfile, pickAndUpload, previewDocument, removeDocument },
    // Edits are made against the known profile, so changing one field leaves the others as they
    // were.
    edit: (change: Partial<Profile>) => edits.change(merchantId, profileOf(known), change),
    closePreview: () => setPreview(null),
  };
}

export type Verification = ReturnType<typeof useVerification>;

/** Nothing without the permission, or when the person chose none. */
async function pickImage() {
  if (!(await ensureMediaLibraryPermissionWithRecovery())) return undefined;
  // No cropping step, so the whole page of a document stays in the picture.
  const { canceled, assets } = await launchGalleryForImage({ allowsEditing: false, quality: 0.85 });
  return canceled ? undefined : assets?.[0];
}
