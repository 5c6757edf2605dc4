/*
 * Lays the shared pictures out as a searchable grid whose number of columns can be stepped up and
 * down. useProductMediaGallery supplies the list, the rights and the actions, and its whole result
 * is handed on to the dialog component, so the add button, the tile menus and the dialog work on
 * one state. useGalleryColumns turns the kept choice, the kind of window and the measured width of
 * the list into one number. The grid isn't drawn until that number is known.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { MediaFilters } from '@/components/catalog/media-library/MediaFilters';
import { MediaTile } from '@/components/catalog/media-library/MediaTile';
import { Loaded } from '@/components/data';
import { EmptyState, KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { clampGalleryColumns, galleryColumnRange, loadGalleryColumns, saveGalleryColumns } from './columns';
import { ProductMediaGalleryModals } from './ProductMediaGalleryModals';
import { useProductMediaGallery } from './use-product-media-gallery';

/** A narrower tile shows neither the goods nor their name. */
const LEAST_TILE = 96;
/**
 * Side of the round menu button on a tile. The button's touch slop is worked out from the same
 * number, so the two change together.
 */
const MENU = 32;

/**
 * Decides how many columns the grid has. The kept choice is loaded for the present layout, wide or
 * narrow, then held within what the list has room for. `columns` is null until the choice for this
 * layout has arrived. `fewer` and `more` are null where a step would leave the range, which is
 * what disables their buttons.
 */
function useGalleryColumns() {
  const window = useWindowDimensions().width;
  const isWide = window >= KIT_WIDE_BREAKPOINT;
  // Remembers for which layout the number was loaded. After a window crosses the breakpoint the
  // old number no longer counts, and `columns` is null until the effect has loaded the new one.
  const [chosen, setChosen] = useState<{ columns: number; isWide: boolean } | null>(null);
  // The window's width is a first guess. The grid's onLayout replaces it with the width the list
  // really has.
  const [width, setWidth] = useState(window);
  useEffect(() => {
    // A load that ends after the layout has changed, or after the screen is gone, must not
    // overwrite the newer choice.
    let isCurrent = true;
    void loadGalleryColumns(isWide).then((columns) => isCurrent && setChosen({ columns, isWide }));
    return () => {
      isCurrent = false;
    };
  }, [isWide]);
  const { min, max } = galleryColumnRange(isWide);
  // The most columns that leave each tile at least LEAST_TILE wide, though never below the
  // layout's minimum. A wide window whose list measures 800 gives floor(800 / 96) = 8, under the
  // maximum of 12. A narrow one at 390 gives 4, cut to its maximum of 3.
  const most = Math.max(min, Math.min(max, Math.floor(width / LEAST_TILE)));
  // The width limits what is shown, not what was chosen: a kept 10 shows as 8 where 8 fit, and as
  // 10 again once there is room.
  const columns = chosen?.isWide === isWide ? Math.min(most, chosen.columns) : null;
  // Counts from the columns on screen, not from the kept choice. With 10 kept and 8 shown, one
  // step down shows and saves 7. The fallback to `min` isn't reached through the buttons, as both
  // steps are null while `columns` is.
  const step = (by: number) => {
    const next = clampGalleryColumns((columns ?? min) + by, isWide);
    setChosen({ columns: next, isWide });
    void saveGalleryColumns(next);
  };
  return {
    columns,
    setWidth,
    fewer: columns && columns > min ? () => step(-1) : null,
    more: columns && columns < most ? () => step(1) : null,
  };
}

/** The organisation's pictures, which its products share. */
export function ProductMediaGalleryScreen() {
  const colors = useThemeColor();
  const onBack = useSafeBackHandler();
  const gallery = useProductMediaGallery();
  const { list, canCreate, canUpdate, canDelete, addImage, openTileMenu } = gallery;
  // More columns make smaller pictures, so `more` belongs to the button for smaller images and
  // `fewer` to the one for larger.
  const { columns, setWidth, fewer, more } = useGalleryColumns();
  const add = { key: 'add', label: 'Add image', icon: 'add', primary: true, onPress: addImage } as const;
  // With neither right the menu would hold nothing but Cancel, so the tiles then get no menu
  // button and no long press.
  const hasMenu = canUpdate || canDelete;
  // The FlatList has `columns` as its key because React Native doesn't allow numColumns to change
  // on a mounted list. Each step therefore mounts a new list, which starts at the top. An
  // organisation without a merchant gets the empty state instead of the grid, and no add action.
  return (
    <ReportScreenLayout
      title="Image gallery"
      subtitle="Pictures that your products share"
      onBack={onBack}
      actions={canCreate && !gallery.hasNoMerchant ? [add] : []}
      searchQuery={list.search}
      onSearchChange={list.setSearch}
      searchPlaceholder="Search images"
      headerExtension={
        <View style={styles.bar}>
          <View style={styles.filters}>
            <MediaFilters list={list} />
          </View>
          <View role="group" aria-label="Size of the images" style={styles.sizes}>
            <SizeButton label="Smaller images" icon="grid-outline" onPress={more} />
            <SizeButton label="Larger images" icon="square-outline" onPress={fewer} />
          </View>
        </View>
      }
      scrollable={false}
    >
      {gallery.hasNoMerchant ? (
        <EmptyState icon="images-outline" title="No outlets for this organisation yet." />
      ) : (
        <Loaded from={list.reading} what="the images">
          {() =>
            columns && (
              <View style={styles.grid}>
                <FlatList
                  keyboardShouldPersistTaps="handled"
                  key={columns}
                  numColumns={columns}
                  data={list.assets}
                  keyExtractor={({ id }) => id}
                  onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
                  refreshing={list.reading.isRefreshing}
                  onRefresh={list.reading.retry}
                  onEndReached={list.loadMore}
                  onEndReachedThreshold={0.5}
                  contentContainerStyle={styles.content}
                  ListEmptyComponent={
                    list.isNarrowed ? (
                      <EmptyState
                        icon="search"
                        title="No image matches"
                        description="Try another word, or show all images."
                      />
                    ) : (
                      <EmptyState
                        icon="images-outline"
                        title="No images yet"
                        description="Add a picture once, and use it on as many products as you like."
                        actionLabel={canCreate ? 'Add image' : undefined}
                        onAction={addImage}
                      />
                    )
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
                      onLongPress={hasMenu ? () => openTileMenu(item) : undefined}
                      menu={
                        hasMenu ? (
                          <Pressable
                            role="button"
                            accessibilityLabel={`Options for ${item.name}`}
                            hitSlop={touchSlop(MENU)}
                            onPress={() => openTileMenu(item)}
                            style={({ pressed }) => [
                              styles.menu,
                              { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
                              pressed && styles.pressed,
                            ]}
                          >
                            <Icon name="ellipsis-horizontal" size={18} color={colors.neutralStrong} />
                          </Pressable>
                        ) : null
                      }
                    />
                  )}
                />
              </View>
            )
          }
        </Loaded>
      )}
      <ProductMediaGalleryModals {...gallery} />
    </ReportScreenLayout>
  );
}

/**
 * A null `onPress` means that no step is left in that direction: the button turns faint and takes
 * no touch, but keeps its place.
 */
function SizeButton({ label, icon, onPress }: { label: string; icon: IconName; onPress: (() => void) | null }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      disabled={!onPress}
      onPress={onPress ?? undefined}
      style={({ pressed }) => [styles.size, pressed && styles.pressed, !onPress && styles.disabled]}
    >
      <Icon name={icon} size={20} color={colors.neutral} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  filters: { flexShrink: 1 },
  sizes: { flexDirection: 'row' },
  size: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  grid: { flex: 1, marginHorizontal: -6 },
  content: { paddingBottom: 32 },
  menu: {
    width: MENU,
    height: MENU,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: KIT_RADIUS.pill,
  },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: OPACITY.disabled },
});
