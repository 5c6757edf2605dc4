/*
 * Lets the owner pick a logo and a banner for the open outlet, and saves them together. Picking
 * uploads a picture and puts its URL in local state; the save then compares those URLs with the
 * ones found on opening and sends only what differs. One upload runs at a time, and uploading and
 * saving lock the buttons that would interfere.
 */
import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { SignupPrimaryButton, SignupStack, useStepWork } from '@/components/signup';
import { changesSince, hasChanges } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  type BrandingKind,
  type BrandingSource,
  pickStoreBrandingImage,
  saveStoreBranding,
  uploadStoreBrandingAsset,
} from '@/services/settings/store-branding';
import { useAuthStore } from '@/stores/auth-store';
import { BrandingCard } from './BrandingCard';

/**
 * The order is that of the cards. The literal types let each kind index urls directly.
 */
const KINDS = ['logo', 'banner'] as const;

interface StoreBrandingPickerProps {
  /** As a step of the sign-up. */
  embedded?: boolean;
  /** After saving, and after skipping. */
  onContinue: () => void;
}

/** The open outlet's two pictures. Each is uploaded at once; the outlet gets them when the owner goes on. */
export function StoreBrandingPicker({ embedded = false, onContinue }: StoreBrandingPickerProps) {
  const store = useAuthStore((state) => state.selectedStore);
  // Kept without a setter, so it stays as it was on the first render. It is the baseline for the
  // save, and a later change of the store doesn't move it.
  const [opened] = useState({ logo: store?.logo_url ?? null, banner: store?.banner_image_url ?? null });
  const [urls, setUrls] = useState(opened);
  // Null when idle, only a kind while the person is choosing, and with a preview once a picture is
  // picked and on its way.
  const [upload, setUpload] = useState<{ kind: BrandingKind; preview?: string } | null>(null);
  const saving = useStepWork();

  const pickAndUpload = async (storeId: string, kind: BrandingKind, source: BrandingSource) => {
    const preview = await pickStoreBrandingImage(kind, source);
    // No picture was chosen, so nothing is uploaded and the earlier URL stays.
    if (!preview) return;
    setUpload({ kind, preview });
    const url = await uploadStoreBrandingAsset(storeId, kind, preview);
    // Builds on the latest state, so that the other picture's URL isn't lost.
    setUrls((before) => ({ ...before, [kind]: url }));
  };
  const pick = async (kind: BrandingKind, source: BrandingSource) => {
    if (!store) return showAlert('Store unavailable', 'Select a store before uploading branding images.');
    // Set before the picker opens, so that neither card can start a second pick meanwhile.
    setUpload({ kind });
    await pickAndUpload(store.id, kind, source).catch((error) =>
      showAlert('Upload failed', messageOr(error, 'Could not upload image.')),
    );
    // Reached after a failure too, because the catch above has handled it. The preview goes, and
    // the card shows the URL in urls: the new one, or after a failure the one from before.
    setUpload(null);
  };
  const save = async () => {
    const changes = changesSince(opened, urls);
    // With nothing changed it goes on without a request.
    if (!store || !hasChanges(changes)) return onContinue();
    // The failure handler is the second argument of then, so it answers for the save alone and not
    // for an error thrown by onContinue. After a failed save the person stays here with the URLs
    // intact and can try again.
    await saveStoreBranding(store.id, changes).then(onContinue, (error) =>
      showAlert('Save failed', messageOr(error, 'Could not save storefront branding.')),
    );
  };

  return (
    <SignupStack>
      {KINDS.map((kind) => (
        <BrandingCard
          key={kind}
          kind={kind}
          imageUri={(upload?.kind === kind && upload.preview) || urls[kind]}
          isUploading={upload?.kind === kind}
          disabled={upload !== null || saving.isBusy}
          onPick={(source) => void pick(kind, source)}
        />
      ))}
      <SignupStack gap={8}>
        <SignupPrimaryButton
          label={embedded ? 'Continue' : 'Save'}
          loading={saving.isBusy}
          disabled={upload !== null}
          onPress={() => void saving.run(save)}
        />
        <SignupPrimaryButton
          variant="ghost"
          label={embedded ? 'Skip for now' : 'Cancel'}
          disabled={saving.isBusy}
          onPress={onContinue}
        />
      </SignupStack>
    </SignupStack>
  );
}
