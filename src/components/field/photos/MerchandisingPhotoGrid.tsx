/*
 * Pages through a list of photos that is already in memory, narrowed by sales rep and by stop,
 * with a lightbox for the one pressed. Each render filters the tiles by the two chosen ids, cuts
 * the result into pages and mounts the images of the current page alone. Choosing a filter also
 * returns to the first page. Opening and closing go through one function, so the local state and
 * the parent's callback stay in step.
 */
import { useState } from 'react';
import { Image, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { EmptyState, FilterChip } from '@/components/kit';
import { Pager } from '@/components/kit/Pager';
import { Hint } from '@/components/kit/Words';
import { paginateReportRows } from '@/components/report/frame/paging';
import { filterMerchandisingPhotos, type MerchandisingPhotoTile } from '@/lib/field/activity-reports';
import {
  SHELF_PHOTOS_EMPTY_COPY,
  SHELF_PHOTOS_EMPTY_HINT,
  SHELF_PHOTOS_SALES_REP_LABEL,
  SHELF_PHOTOS_STOP_LABEL,
  type ShelfPhotoFilterOption,
  shelfPhotosCaption,
  shelfPhotosGridColumns,
  shelfPhotosMetaLine,
  shelfPhotosTileKey,
  smallPhotoUrl,
  uniqueShelfPhotoFilterOptions,
} from '@/lib/field/shelf-photos';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { MerchandisingPhotoLightbox } from './MerchandisingPhotoLightbox';

interface MerchandisingPhotoGridProps {
  /**
   * The whole list, not one page of it: the filter options and the page count are both worked out
   * from it.
   */
  tiles: readonly MerchandisingPhotoTile[];
  /**
   * This title and the hint below also appear when there are tiles but the chosen filters match
   * none of them.
   */
  emptyTitle?: string;
  emptyHint?: string;
  /**
   * When false, nothing can set the two filter ids, so both stay null.
   */
  showFilters?: boolean;
  /** Null when it closes. */
  onOpenPhotoId?: (photoId: string | null) => void;
}

/** A month of five reps has two thousand: fetched at once, they would eat a phone's data and memory. */
const PHOTOS_A_PAGE = 24;

/** Shelf photos to look through, by rep and by stop. */
export function MerchandisingPhotoGrid({
  tiles,
  emptyTitle = SHELF_PHOTOS_EMPTY_COPY,
  emptyHint = SHELF_PHOTOS_EMPTY_HINT,
  showFilters = true,
  onOpenPhotoId,
}: MerchandisingPhotoGridProps) {
  const colors = useThemeColor();
  const { width } = useWindowDimensions();
  // Null is the "All" chip, here and for the stop below. The two choices are held apart, so
  // changing one keeps the other.
  const [agentId, setAgentId] = useState<string | null>(null);
  const [customerId, setCustomerId] = useState<string | null>(null);
  const [open, setOpen] = useState<MerchandisingPhotoTile | null>(null);
  // The one way to open or close a photo. A direct setOpen would leave the parent believing that
  // the previous photo is still open.
  const show = (photo: MerchandisingPhotoTile | null) => {
    setOpen(photo);
    onOpenPhotoId?.(photo?.photoId ?? null);
  };
  // Filtering comes before paging. The other way round, a page could hold just the few matches
  // among its 24 tiles, and the page count would ignore the filter.
  const shown = filterMerchandisingPhotos(tiles, { agentId, customerId });
  // Goes by the window's width and is worked out again when that changes, as when a phone is
  // turned.
  const size = shelfPhotosGridColumns(width) <= 2 ? styles.half : styles.third;
  // The page that was asked for. The pager is given the page that comes back from the paging
  // instead, since the list may have changed since the request.
  const [wanted, setWanted] = useState(1);
  // With 50 matching photos, the pages hold 24, 24 and 2.
  const { pageRows, page, totalPages } = paginateReportRows(shown, wanted, PHOTOS_A_PAGE);
  // Wraps a filter's setter so that each choice also asks for page 1. Without it, somebody on page
  // 3 who picks a rep with ten photos would be asking for the third page of a list that has one.
  // React applies both updates in a single render.
  const narrow = (choose: (id: string | null) => void) => (id: string | null) => {
    choose(id);
    setWanted(1);
  };
  return (
    <View style={styles.all}>
      {showFilters ? (
        <>
          <Choice
            label={SHELF_PHOTOS_SALES_REP_LABEL}
            spoken="Shelf photos Sales Reps"
            options={uniqueShelfPhotoFilterOptions(tiles, 'agentId')}
            chosen={agentId}
            onChoose={narrow(setAgentId)}
          />
          <Choice
            label={SHELF_PHOTOS_STOP_LABEL}
            spoken="Shelf photos stops"
            options={uniqueShelfPhotoFilterOptions(tiles, 'customerId')}
            chosen={customerId}
            onChoose={narrow(setCustomerId)}
          />
        </>
      ) : null}
      {shown.length === 0 ? (
        <EmptyState icon="images-outline" title={emptyTitle} description={emptyHint} />
      ) : (
        <View style={styles.grid}>
          {pageRows.map((tile) => (
            <Pressable
              key={shelfPhotosTileKey(tile)}
              role="button"
              accessibilityLabel={`Open ${shelfPhotosCaption(tile)} merchandising photo`}
              onPress={() => show(tile)}
              style={({ pressed }) => [styles.tile, size, pressed && styles.pressed]}
            >
              <Image
                source={{ uri: smallPhotoUrl(tile) }}
                style={[styles.photo, { backgroundColor: colors.surfaceHighlight }]}
              />
              <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
                {shelfPhotosCaption(tile)}
              </AppText>
              <Hint numberOfLines={1}>{shelfPhotosMetaLine(tile)}</Hint>
            </Pressable>
          ))}
        </View>
      )}
      <Pager page={page} pageCount={totalPages} onChange={setWanted} />
      <MerchandisingPhotoLightbox photo={open} onClose={() => show(null)} />
    </View>
  );
}

interface ChoiceProps {
  label: string;
  /**
   * The name of the chip row for screen readers; the label above is the text on screen.
   */
  spoken: string;
  options: readonly ShelfPhotoFilterOption[];
  chosen: string | null;
  onChoose(id: string | null): void;
}

/**
 * Holds no choice of its own: a press hands the id up, and the chips change when it comes back as
 * `chosen`.
 */
function Choice({ label, spoken, options, chosen, onChoose }: ChoiceProps) {
  const colors = useThemeColor();
  // A single option would leave nothing to choose between. The options come from the unfiltered
  // tiles, so picking a rep doesn't make either row disappear.
  if (options.length < 2) return null;
  return (
    <View style={styles.choice}>
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutral }}>
        {label}
      </AppText>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        horizontal
        showsHorizontalScrollIndicator={false}
        role="group"
        aria-label={spoken}
        style={styles.strip}
        contentContainerStyle={styles.chips}
      >
        <FilterChip label="All" selected={chosen === null} onPress={() => onChoose(null)} />
        {options.map((option) => (
          <FilterChip
            key={option.id}
            label={option.label}
            selected={option.id === chosen}
            onPress={() => onChoose(option.id)}
          />
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * The tile widths leave room for the gaps of 10. In a grid 360 wide, two halves take about 338
 * plus one gap, and three thirds about 335 plus two gaps; growing then fills what is left, up to
 * the maximum width.
 */
const styles = StyleSheet.create({
  all: { gap: 12 },
  choice: { gap: 6 },
  strip: { flexGrow: 0 },
  chips: { gap: 8 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  tile: { flexGrow: 1, gap: 2 },
  half: { flexBasis: '47%', maxWidth: 220 },
  third: { flexBasis: '31%', maxWidth: 280 },
  photo: { width: '100%', aspectRatio: 1, borderRadius: 12 },
  pressed: { opacity: OPACITY.pressedCard },
});
