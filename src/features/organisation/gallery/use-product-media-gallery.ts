/*
 * Holds the state and the actions of the image gallery: the list, the one open dialog, and the
 * adding, renaming and removing of pictures. Picking a photo or choosing to rename opens a dialog,
 * whose draft the sheet then edits; `save` sends it to saveNew or saveEdit by its kind. Saves and
 * removals go through the same `run`. The list on screen is changed after the server has answered,
 * so a failed call leaves it as it was.
 */
import { useState } from 'react';
import { useMediaList } from '@/components/catalog/media-library/use-media-list';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useMerchantOutletPicker } from '@/components/organisation/use-merchant-outlet-picker';
import { confirm, type SheetButton, showActionSheet, showAlert, showError } from '@/components/overlays/alerts';
import { DEFAULT_TARGET_MAX_FILE_SIZE_KB, ImageTooLargeError } from '@/lib/catalog/photo-compression';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  createBusinessMedia,
  deleteBusinessMedia,
  type MediaAsset,
  slugifyMediaName,
  updateBusinessMedia,
} from '@/services/catalog/media-library';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';
import { type UploadedImage, uploadProductImage } from '@/services/documents/photos';

/** What a picture is to be called. Its slug follows the name until somebody types one. */
export interface NameDraft {
  name: string;
  slug: string;
  slugTouched: boolean;
}

/**
 * The `kind` decides which save runs. `uploaded` is there once the file has been uploaded, even if
 * creating the gallery entry then failed, so that another try can skip the upload.
 */
export type OpenDialog =
  /** A photo of this device that isn't in the library yet. */
  | { kind: 'new'; uri: string; draft: NameDraft; uploaded?: UploadedImage }
  | { kind: 'edit'; asset: MediaAsset; draft: NameDraft };

/**
 * Pairs each source with its own permission request, so that `take` can treat both alike.
 */
const SOURCES = {
  camera: { ask: ensureCameraPermissionWithRecovery, pick: pickImageFromCamera },
  device: { ask: ensureMediaLibraryPermissionWithRecovery, pick: pickImageFromGallery },
};

const NO_NAME: NameDraft = { name: '', slug: '', slugTouched: false };

/** The names as they will be saved, or null once the person has been told what is missing. */
function checkedNames(draft: NameDraft): { name: string; slug: string } | null {
  const name = draft.name.trim();
  const slug = (draft.slugTouched ? draft.slug : slugifyMediaName(name)).trim();
  if (!name) showError('Name needed', 'Give this image a short name.');
  else if (!slug) showError('Slug needed', 'Enter a URL-safe slug for this image.');
  return name && slug ? { name, slug: slugifyMediaName(slug) } : null;
}

export function useProductMediaGallery() {
  const { merchantId, storeId, loading } = useMerchantOutletPicker();
  const { can } = useMerchantRights();
  const list = useMediaList(merchantId, storeId);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const [isSaving, run] = useOneAtATime();
  const canUpdate = can('product_media', 'update');
  const canDelete = can('product_media', 'delete');

  async function take({ ask, pick }: (typeof SOURCES)[keyof typeof SOURCES]) {
    try {
      // The dialog that follows has a crop step of its own.
      const uri = (await ask()) && (await pick({ allowsEditing: false }));
      // A permission not granted or a picker left without a photo gives no address, and then
      // nothing opens. Each new photo starts from the empty draft.
      if (uri) setDialog({ kind: 'new', uri, draft: NO_NAME });
    } catch (error) {
      console.error('[ProductMediaGallery] picker failed', error);
      showError('Error', messageOr(error, 'Unable to capture or select that photo.'));
    }
  }

  const addImage = () =>
    showActionSheet('Add image', 'Add it once, and use it on as many products as you like.', [
      { text: 'Take Photo', onPress: () => void take(SOURCES.camera) },
      { text: 'Choose from Device', onPress: () => void take(SOURCES.device) },
      { text: 'Cancel', style: 'cancel' },
    ]);

  // Works in two stages: the file is uploaded, then the gallery entry is created from the answer.
  // The dialog closes after both have succeeded. A failure in either keeps it open with the names
  // typed so far.
  async function saveNew({ uri, draft, uploaded }: Extract<OpenDialog, { kind: 'new' }>) {
    const names = merchantId && checkedNames(draft);
    if (!names) return;
    try {
      // The file is named after the picture's name, not after a slug that was typed by hand.
      const about = { fileName: `${slugifyMediaName(names.name)}.jpg`, tags: ['product-media', 'gallery'], storeId };
      const file =
        uploaded ?? (await uploadProductImage(uri, { ...about, maxSizeKB: DEFAULT_TARGET_MAX_FILE_SIZE_KB }));
      // Tried again after a lost answer, the same file is the same picture.
      setDialog((open) => (open?.kind === 'new' ? { ...open, uploaded: file } : open));
      const { path: image_path, fileId: imagekit_file_id, url: image_url, thumbnailUrl = null } = file;
      const media = { ...names, image_path, imagekit_file_id, image_url, thumbnail_url: thumbnailUrl };
      const asset = await createBusinessMedia(merchantId, media, storeId);
      // The new picture goes to the front. If the server answers with an entry already in the
      // list, the older copy is dropped, because the grid uses the id as its key and needs it to
      // be unique.
      list.changeAssets((assets) => [asset, ...assets.filter(({ id }) => id !== asset.id)]);
      setDialog(null);
      showAlert('Saved', 'Image added to your gallery.');
    } catch (error) {
      console.error('[ProductMediaGallery] save capture failed', error);
      const limit = DEFAULT_TARGET_MAX_FILE_SIZE_KB;
      // A photo over the size limit gets a message that names the limit, since trying again with
      // the same photo wouldn't help.
      if (error instanceof ImageTooLargeError)
        showAlert('Image Too Large', `Please upload a smaller photo. Maximum allowed size is ${limit}KB.`);
      else showError('Error', messageOr(error, 'Failed to save image.'));
    }
  }

  async function saveEdit({ asset, draft }: Extract<OpenDialog, { kind: 'edit' }>) {
    const names = merchantId && checkedNames(draft);
    if (!names) return;
    try {
      const saved = await updateBusinessMedia(merchantId, asset.id, changesSince(asset, names), storeId);
      // Swaps the entry in place with the server's answer, so the tile keeps its position after a
      // new name.
      list.changeAssets((assets) => assets.map((one) => (one.id === saved.id ? saved : one)));
      setDialog(null);
    } catch (error) {
      showError('Error', messageOr(error, 'Failed to save image.'));
    }
  }

  // The question tells what happens to products that use the picture. With a `link_count` of 3 it
  // ends in “The 3 products that show it keep it.”; with 1 it uses the singular, and with 0 or no
  // count it says nothing of products.
  async function remove(asset: MediaAsset) {
    const uses = asset.link_count ?? 0;
    const kept = uses === 1 ? 'The product that shows it keeps it.' : `The ${uses} products that show it keep it.`;
    const question = uses > 0 ? `It leaves the gallery. ${kept}` : 'It leaves the gallery.';
    const isSure = await confirm(`Remove “${asset.name}”?`, question, { confirmText: 'Remove', destructive: true });
    if (!isSure || !merchantId) return;
    try {
      await deleteBusinessMedia(merchantId, asset.id, storeId);
      list.changeAssets((assets) => assets.filter(({ id }) => id !== asset.id));
    } catch (error) {
      showError('Error', messageOr(error, 'Failed to remove image.'));
    }
  }

  function openTileMenu(asset: MediaAsset) {
    const { name, slug } = asset;
    const edit: SheetButton = {
      text: 'Change name',
      // The slug counts as typed from the start, so a new name doesn't change the slug that is
      // already saved. It changes when somebody edits it.
      onPress: () => setDialog({ kind: 'edit', asset, draft: { name, slug, slugTouched: true } }),
    };
    const removal: SheetButton = { text: 'Remove', style: 'destructive', onPress: () => void run(() => remove(asset)) };
    showActionSheet(name, undefined, [
      ...(canUpdate ? [edit] : []),
      ...(canDelete ? [removal] : []),
      { text: 'Cancel', style: 'cancel' },
    ]);
  }

  // `hasNoMerchant` waits for the picker to finish loading. Without that, the empty state would
  // show for a moment on each visit.
  return {
    list,
    hasNoMerchant: !loading && !merchantId,
    canCreate: can('product_media', 'create'),
    canUpdate,
    canDelete,
    addImage,
    openTileMenu,
    dialog,
    setDialog,
    isSaving,
    // Takes the dialog as it was at the last render, so it carries the latest draft. Without an
    // open dialog it does nothing.
    save: () =>
      void run(async () => {
        if (dialog) await (dialog.kind === 'new' ? saveNew(dialog) : saveEdit(dialog));
      }),
  };
}

export type ProductMediaGallery = ReturnType<typeof useProductMediaGallery>;
