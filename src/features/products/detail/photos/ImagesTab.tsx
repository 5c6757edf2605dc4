/*
 * Shows a product's photos as tiles and offers the ways to add, move and delete them. The tiles
 * come from several sources: a primary photo without a row, the saved rows, library pictures still
 * waiting for their row, and uploads in the queue. The lists are matched against each other on
 * each render, so that one picture doesn't appear twice. Picking, moving, deleting and wiping go
 * through a single runner, whose busy flag disables the buttons meanwhile.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import {
  ProductMediaPickerModal,
  type ProductMediaPickerModalProps,
} from '@/components/catalog/media-library/ProductMediaPickerModal';
import type { ProductImageSources } from '@/components/catalog/ProductImage';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, StatusBadge } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import type { ScreenImage } from '@/lib/catalog/workspace/screen-product';
import { removePhoto } from '@/services/catalog/product-images/product-photos';
import type { UploadItem } from '@/services/catalog/product-images/saved-uploads';
import { ProductTabSection } from '../../ProductTabSection';
import { Hint, layout } from '../../parts';
import { logFailure, type Workspace } from '../workspace';
import { PhotoPlace, PhotoTile, PhotoViewer } from './PhotoTile';
import {
  confirmWipeAllImages,
  handleDeleteImage,
  handleDeletePrimaryImage,
  handlePickImage,
  handleSelectMediaAsset,
  movePhoto,
  type PhotoSource,
} from './photo-actions';
import { uploadBadge } from './upload-texts';
import { useImageUploadQueue } from './use-image-upload-queue';

/**
 * Asks for an image without its display order, so that the product itself can be passed too, for a
 * primary photo that has no row.
 */
const sourcesOf = (image: Omit<ScreenImage, 'display_order'>): ProductImageSources => ({
  imageUrl: image.image_url,
  thumbnailUrl: image.image_thumbnail_url,
  localPath: image.image_path,
});

/**
 * An attached picture may carry the asset's id until its row arrives under another one, so the
 * asset is compared as well. The Boolean test keeps two photos without an asset from matching, as
 * null equals null.
 */
const isSamePicture = (a: ScreenImage, b: ScreenImage) =>
  a.id === b.id || (Boolean(a.media_asset_id) && a.media_asset_id === b.media_asset_id);

export function ImagesTab({ product, images, outlet, sections }: Workspace) {
  // Without an outlet the queue gets no product id.
  const { queuedUploads, retryUpload, removeUpload } = useImageUploadQueue({
    productId: outlet ? product.id : undefined,
  });
  const [viewed, setViewed] = useState<ProductImageSources | null>(null);
  const [isBusy, run] = useOneAtATime();
  const [isInLibrary, setIsInLibrary] = useState(false);
  // Library pictures attached here whose row isn't among the images yet; without this list they
  // would stay invisible until it came.
  const [attached, setAttached] = useState<readonly ScreenImage[]>([]);
  const mayEdit = sections.showImageEditing;

  // A waiting photo has a row too, by which the till shows it; here it is one tile.
  const own = images.filter(({ image_path }) => !queuedUploads.some(({ localUri }) => localUri === image_path));
  // From then on its row says whether the product still has it.
  const awaited = attached.filter((image) => !images.some((known) => isSamePicture(known, image)));
  // Setting state while rendering is allowed because the condition ends it. With two attached and
  // one now in images, 1 < 2 stores the shorter list; the next render compares 1 < 1 and goes on.
  // Once dropped, a picture can't reappear from here after its row is deleted.
  if (awaited.length < attached.length) setAttached(awaited);
  // This order is also the one that movePhoto gets, so an index in it has to mean the same tile as
  // on the screen.
  const saved = [...own, ...awaited];
  // Rows are matched to the primary by URL. Without the null test, a product without a URL would
  // mark each row without one as primary.
  const isPrimary = ({ image_url }: ScreenImage) => image_url !== null && image_url === product.image_url;
  // The product can have a primary URL that no row shares. That photo gets a tile ahead of the
  // others, and its button clears the product's primary photo instead of removing a row.
  const hasLonePrimary = Boolean(product.image_url) && !images.some(isPrimary);
  const isEmpty = !hasLonePrimary && saved.length + queuedUploads.length === 0;

  const hint =
    saved.length > 0 && !product.image_url && !product.image_path
      ? 'The till shows none of these until you add a photo.'
      : 'The first photo shows at the till.';

  // Returns a press handler for the source, so nothing starts while the list of options is being
  // built.
  const pick = (source: PhotoSource) => () => void run(() => handlePickImage(product, outlet?.storeId ?? '', source));
  const showAddImageOptions = () =>
    showAlert('Add Product Image', 'Choose how to capture this product photo.', [
      { text: 'Camera', onPress: pick('camera') },
      { text: 'Device Gallery', onPress: pick('gallery') },
      { text: 'From Image Gallery', onPress: () => setIsInLibrary(true) },
      { text: 'Cancel', style: 'cancel' },
    ]);
  // On null the person has already seen an alert, and the library stays open for another choice.
  // Choosing the same picture again replaces its entry in the list, so its tile isn't doubled.
  const attach: ProductMediaPickerModalProps['onSelect'] = async (asset, { confirmReuse }) => {
    const image = await handleSelectMediaAsset(product, asset, { confirmReuse, isFirst: saved.length === 0 });
    if (!image) return;
    setAttached((before) => [...before.filter((known) => !isSamePicture(known, image)), image]);
    setIsInLibrary(false);
  };
  // The row goes first and the queue entry after it. If removing the row fails, the entry stays
  // and the tile can be tried again. The other way round, a row left behind would turn up as a
  // saved photo, since only the queue hides it. With no row, the chain goes straight to the queue.
  const discard = ({ id, localUri }: UploadItem) => {
    const row = images.find(({ image_path }) => image_path === localUri);
    Promise.resolve(row && removePhoto(product, row))
      .then(() => removeUpload(id))
      .catch((error) => logFailure('queued photo removal failed', error));
  };
  // Spread before a button's own props, so that "Remove all photos" can still replace the variant
  // with ghost.
  const small = { variant: 'secondary', size: 'sm', disabled: isBusy } as const;
  const add = {
    label: 'Add photo',
    icon: 'camera-outline',
    variant: 'soft',
    disabled: isBusy,
    onPress: showAddImageOptions,
  } as const;
  // PhotoPlace counts from 1 and movePhoto from 0: moving the third tile to place 2 passes index 2
  // and target 1. The arrows need an outlet and at least two saved photos. A queued photo offers
  // Retry and Remove only while it isn't uploading.
  return (
    <ProductTabSection title="Images" hint={hint} cta={mayEdit ? add : undefined}>
      {isEmpty ? <Hint>No photos yet.</Hint> : null}
      <View style={styles.tiles}>
        {hasLonePrimary ? (
          <PhotoTile
            name={product.name}
            sources={sourcesOf(product)}
            badge={<StatusBadge label="Primary" tone="primary" />}
            onView={setViewed}
          >
            {mayEdit ? (
              <Button title="Delete" {...small} onPress={() => run(() => handleDeletePrimaryImage(product))} />
            ) : null}
          </PhotoTile>
        ) : null}
        {saved.map((image, index) => (
          <PhotoTile
            key={image.id}
            name={product.name}
            sources={sourcesOf(image)}
            badge={isPrimary(image) ? <StatusBadge label="Primary" tone="primary" /> : null}
            onView={setViewed}
          >
            {mayEdit && outlet && saved.length > 1 ? (
              <PhotoPlace
                place={index + 1}
                count={saved.length}
                disabled={isBusy}
                onMove={(to) => run(() => movePhoto(product.id, saved, index, to - 1))}
              />
            ) : null}
            {mayEdit ? (
              <Button title="Delete" {...small} onPress={() => run(() => handleDeleteImage(product, image))} />
            ) : null}
          </PhotoTile>
        ))}
        {queuedUploads.map((upload) => (
          <PhotoTile
            key={upload.id}
            name={product.name}
            sources={{ localPath: upload.localUri }}
            badge={<StatusBadge {...uploadBadge(upload)} />}
            onView={setViewed}
          >
            {mayEdit && upload.status !== 'uploading' ? (
              <>
                <Button title="Retry" {...small} onPress={() => void retryUpload(upload.id)} />
                <Button title="Remove" {...small} onPress={() => discard(upload)} />
              </>
            ) : null}
          </PhotoTile>
        ))}
        {isBusy ? <ActivityIndicator accessibilityLabel="Saving the photos" /> : null}
      </View>
      {mayEdit && !isEmpty ? (
        <View style={layout.wrap}>
          <Button
            title="Remove all photos"
            {...small}
            variant="ghost"
            onPress={() => run(() => confirmWipeAllImages(product))}
          />
        </View>
      ) : null}
      <ProductMediaPickerModal
        visible={isInLibrary}
        title="Choose from Image Gallery"
        excludeProductId={product.id}
        storeId={outlet?.storeId}
        onClose={() => setIsInLibrary(false)}
        onSelect={attach}
      />
      {viewed ? <PhotoViewer name={product.name} sources={viewed} onClose={() => setViewed(null)} /> : null}
    </ProductTabSection>
  );
}

const styles = StyleSheet.create({ tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 } });
