/*
 * Lets a person pick one or several pictures that the organisation already has. The picker first
 * finds the merchant and the pictures that the product shows, then lists the merchant's library
 * without those. A pressed tile goes through choose, which asks before a picture is used again.
 * After that a single choice goes straight to the caller, while several are collected here until
 * the button hands them over. Tiles stay disabled from the press until its work has ended.
 */
import { useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, EmptyState, KIT_RADIUS } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { confirm } from '@/components/overlays/alerts';
import { Overlay } from '@/components/overlays/Overlay';
import { SearchField } from '@/components/report/SearchField';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { type MediaAsset, resolveMerchantId } from '@/services/catalog/media-library';
import { getProductImages } from '@/services/catalog/product-images/images';
import { ELEVATION } from '@/theme/elevation';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { MediaFilters } from './MediaFilters';
import { MediaTile } from './MediaTile';
import { useMediaList } from './use-media-list';

interface OneImage {
  /** `confirmReuse` says that the person wants the picture although another product shows it. */
  onSelect(asset: MediaAsset, choice: { confirmReuse: boolean }): Promise<void>;
  /**
   * Typed as undefined so that a caller can't pass both handlers, and so that Picker may read both
   * names from either shape.
   */
  onSelectSeveral?: undefined;
}

interface SeveralImages {
  onSelect?: undefined;
  /**
   * Gets the whole choice at once. Pictures in use elsewhere were already asked about when they
   * were pressed, so nothing is said of reuse.
   */
  onSelectSeveral(assets: readonly MediaAsset[]): void;
}

interface PickerProps {
  /**
   * Called by the backdrop, the close button and the overlay, but not after a choice: closing the
   * picker then is up to the caller.
   */
  onClose(): void;
  title?: string;
  /** The product that it is for: what that one shows already isn't offered. */
  excludeProductId?: string;
  /** Whose organisation's pictures; else the merchant's, where no outlet is open. */
  storeId?: string | null;
  /**
   * When given it is used as it stands, and no merchant is looked up for the outlet.
   */
  merchantId?: string | null;
}

export type ProductMediaPickerModalProps = PickerProps & { visible: boolean } & (OneImage | SeveralImages);

/** The organisation's pictures, in place of uploading the same photo again. */
export function ProductMediaPickerModal({ visible, ...props }: ProductMediaPickerModalProps) {
  return (
    <Overlay visible={visible} onDismiss={props.onClose} label={props.title} style={styles.layer}>
      <Picker {...props} />
    </Overlay>
  );
}

/**
 * The width aimed at for a tile; the real one is the row divided by the number of columns.
 */
const TILE = 160;
const WIDEST = 880;

function Picker(props: PickerProps & (OneImage | SeveralImages)) {
  const { onClose, onSelect, onSelectSeveral, storeId = null } = props;
  const { title = 'Choose from Image Gallery', excludeProductId } = props;
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const window = useWindowDimensions();
  // Measures the sheet against what the keyboard leaves free. On a phone with 800 left it is 736
  // high, which is 92%; with 200 left the gap of 24 at the top decides, and it is 176.
  const height = window.height - useKeyboardCover();
  // Both answers arrive together, so on first opening the list has no merchant until the pictures
  // to leave out are known as well.
  const home = useLocalData(`media-of:${storeId}:${props.merchantId}`, [], async () => ({
    merchantId: props.merchantId ?? (await resolveMerchantId(storeId)),
    shown: excludeProductId ? await getProductImages(excludeProductId) : [],
  }));
  const list = useMediaList(home.data?.merchantId ?? null, storeId);
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Stays empty when a single picture is wanted. FlatList doesn't see a change that only
  // renderItem uses, which is why this, chosenId and isBusy are also passed as extraData.
  const [chosen, setChosen] = useState<readonly MediaAsset[]>([]);
  const [isBusy, run] = useOneAtATime();

  const shown = home.data?.shown ?? [];
  // Compares ids and addresses, so a picture that the product shows by address alone, without this
  // asset's id, is left out too.
  const offered = list.assets.filter(
    ({ id, image_url }) => !shown.some((image) => image.media_asset_id === id || image.image_url === image_url),
  );
  const width = Math.min(WIDEST, window.width);
  // A width of 390 gives 2 columns, 880 gives 5, and 300 would give 1 but is raised to 2. FlatList
  // can't change its number of columns while mounted, so the grid uses this number as its key and
  // is built anew.
  const columns = Math.max(2, Math.floor(width / TILE));

  // Each search brings the same picture as another object.
  const isChosen = (asset: MediaAsset) => chosen.some(({ id }) => id === asset.id);
  // The whole press runs as one task, the question included, so isBusy also covers the time in
  // which the person is deciding.
  const choose = (asset: MediaAsset) =>
    run(async () => {
      const { link_count: uses = 0 } = asset;
      // Comes before the question, as taking a picture out again needs no consent.
      if (isChosen(asset)) return setChosen(chosen.filter(({ id }) => id !== asset.id));
      // A picture with no uses skips the question. With 3 uses it reads "3 other products show it
      // already."
      const isAgreed =
        uses === 0 ||
        (await confirm(
          'Use this image again?',
          `${uses === 1 ? 'Another product shows' : `${uses} other products show`} it already.`,
          { confirmText: 'Use image' },
        ));
      if (!isAgreed) return;
      // Without onSelect several are wanted: the picture joins the others and the picker waits for
      // the button.
      if (!onSelect) return setChosen([...chosen, asset]);
      // Marks the one tile that gets the spinner, while isBusy disables them all.
      setChosenId(asset.id);
      // A refusal has returned above, so true here means that the person agreed. For a picture
      // that had no uses in this list it is false, which tells the caller that nobody was asked.
      await onSelect(asset, { confirmReuse: uses > 0 });
      // Still open, it was refused: a colleague may have used or removed the picture meanwhile.
      setChosenId(null);
      // Reads the list again, since the counts and pictures it holds may be out of date.
      list.reading.retry();
    });

  // The backdrop closes the picker on a press but is left out of the tab order; the keyboard has
  // the close button for that.
  return (
    <>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        onPress={onClose}
        style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdropOverlay }]}
      />
      <View
        style={[
          styles.sheet,
          {
            backgroundColor: colors.surface,
            height: Math.min(height * (isMobile ? 0.92 : 0.85), height - 24),
          },
        ]}
      >
        <View style={[styles.handle, { backgroundColor: colors.surfaceBorder }]} />
        <View style={styles.head}>
          <View style={styles.title}>
            <SectionHeading inCard>{title}</SectionHeading>
          </View>
          <IconButton icon="close" label="Close" onPress={onClose} />
        </View>
        <SearchField value={list.search} onChangeText={list.setSearch} placeholder="Search images" />
        <MediaFilters list={list} />
        {home.data && !home.data.merchantId ? (
          <EmptyState icon="images-outline" title="Open an outlet to see its organisation’s images." />
        ) : (
          <Loaded from={list.reading} what="the images">
            {() => (
              <FlatList
                key={columns}
                numColumns={columns}
                data={offered}
                extraData={[chosenId, chosen, isBusy]}
                keyExtractor={({ id }) => id}
                keyboardShouldPersistTaps="handled"
                onEndReached={list.loadMore}
                onEndReachedThreshold={0.5}
                style={styles.grid}
                ListEmptyComponent={
                  <EmptyState
                    icon="images-outline"
                    title={list.isNarrowed ? 'No image matches' : 'No images to choose from'}
                    description={
                      list.isNarrowed
                        ? 'Try another word, or show all images.'
                        : 'Images are added in the image gallery of your organisation.'
                    }
                  />
                }
                ListFooterComponent={
                  list.isLoadingMore ? (
                    <ActivityIndicator accessibilityLabel="Loading more images" color={colors.primary} />
                  ) : null
                }
                renderItem={({ item }) => (
                  <MediaTile
                    asset={item}
                    columns={columns}
                    disabled={isBusy}
                    isBusy={item.id === chosenId}
                    isChosen={onSelectSeveral && isChosen(item)}
                    onPress={() => void choose(item)}
                  />
                )}
              />
            )}
          </Loaded>
        )}
        {onSelectSeveral ? (
          <Button
            title={chosen.length ? `Add ${chosen.length} ${chosen.length === 1 ? 'image' : 'images'}` : 'Add images'}
            disabled={!chosen.length}
            onPress={() => onSelectSeveral(chosen)}
            style={styles.add}
          />
        ) : null}
      </View>
    </>
  );
}

/**
 * The grid's margin of -6 cancels the padding of 6 around each tile, so the outer tiles line up
 * with the search field above.
 */
const styles = StyleSheet.create({
  layer: { justifyContent: 'flex-end' },
  sheet: {
    width: '100%',
    maxWidth: WIDEST,
    alignSelf: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingTop: 8,
    borderTopLeftRadius: KIT_RADIUS.sheet,
    borderTopRightRadius: KIT_RADIUS.sheet,
    boxShadow: ELEVATION.sheet,
  },
  handle: { width: 36, height: 4, borderRadius: 2, alignSelf: 'center' },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1, minWidth: 0 },
  grid: { flex: 1, marginHorizontal: -6 },
  add: { marginBottom: 12 },
});
