/*
 * Draws the sheet in which a new picture gets its names, or an existing one gets other names. The
 * draft and the picture's address live in the `dialog` held by useProductMediaGallery: each edit
 * goes back through `setDialog` as a new object, and `save` reads it from there. The one state
 * kept here says whether the crop screen stands in the sheet's place. While a save runs,
 * `isSaving` locks the fields, the crop button and closing.
 */
import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { ImageCropModal } from '@/components/catalog/media-library/ImageCropModal';
import { ProductImage } from '@/components/catalog/ProductImage';
import { Button, KIT_RADIUS, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { slugifyMediaName } from '@/services/catalog/media-library';
import type { NameDraft, ProductMediaGallery } from './use-product-media-gallery';

const PREVIEW = 160;

/** The gallery's dialog: a new picture with its names, or the names of one that is there. */
export function ProductMediaGalleryModals({ dialog, setDialog, isSaving, save }: ProductMediaGallery) {
  // Must stay above the early return below, since hooks have to run in the same order on each
  // render, with or without a dialog.
  const [isCropping, setIsCropping] = useState(false);
  if (!dialog) return null;
  const { draft } = dialog;
  // Spreads the dialog of this render. The fields are locked during a save, so typing can't
  // overwrite the `uploaded` file that saveNew puts into the dialog meanwhile.
  const change = (fields: Partial<NameDraft>) => setDialog({ ...dialog, draft: { ...draft, ...fields } });
  // A sheet closed in the middle of a save would take the draft with it, and a failed save would
  // leave nothing to try again.
  const close = () => {
    if (!isSaving) setDialog(null);
  };
  if (dialog.kind === 'new' && isCropping) {
    return (
      <ImageCropModal
        uri={dialog.uri}
        onClose={() => setIsCropping(false)}
        onCrop={(uri) => {
          // Back to the sheet, with the names typed so far. Clearing `uploaded` below makes the
          // next save upload the cropped file instead of reusing the earlier one.
          setIsCropping(false);
          // What was uploaded is another picture now.
          setDialog({ ...dialog, uri, uploaded: undefined });
        }}
      />
    );
  }
  // Until somebody types a slug, the Slug field shows one made from the name, and stays empty
  // while the name is blank or only spaces. The first key typed there sets `slugTouched`, and from
  // then on the name no longer changes it.
  return (
    <Sheet visible scroll title={dialog.kind === 'new' ? 'New image' : 'Change name'} onClose={close}>
      <View style={styles.body}>
        <View style={styles.picture}>
          {dialog.kind === 'new' ? (
            <>
              <Image
                source={{ uri: dialog.uri }}
                accessibilityLabel="New image"
                resizeMode="contain"
                style={styles.preview}
              />
              <Button
                variant="outline"
                size="sm"
                title="Crop"
                disabled={isSaving}
                onPress={() => setIsCropping(true)}
              />
            </>
          ) : (
            <ProductImage
              productName={dialog.asset.name}
              imageUrl={dialog.asset.image_url}
              thumbnailUrl={dialog.asset.thumbnail_url}
              borderRadius={KIT_RADIUS.control}
              style={styles.preview}
            />
          )}
        </View>
        <TextField
          label="Name"
          placeholder="Rice bag 50 kg"
          value={draft.name}
          editable={!isSaving}
          onChangeText={(name) => change({ name })}
          onSubmitEditing={save}
        />
        <TextField
          label="Slug"
          placeholder="rice-bag-50-kg"
          autoCapitalize="none"
          autoCorrect={false}
          value={draft.slugTouched ? draft.slug : draft.name.trim() && slugifyMediaName(draft.name)}
          editable={!isSaving}
          onChangeText={(slug) => change({ slug, slugTouched: true })}
          onSubmitEditing={save}
        />
      </View>
      <SheetActions
        title={dialog.kind === 'new' ? 'Add to gallery' : 'Save'}
        loading={isSaving}
        onPress={save}
        onCancel={close}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  picture: { alignItems: 'center', gap: 8 },
  preview: { width: PREVIEW, height: PREVIEW, borderRadius: KIT_RADIUS.control },
});
