/*
 * Shows up to six small shelf photos of one customer, with a button to the full gallery and a
 * large view of the photo that is pressed. The viewer's access decides both whether anything is
 * drawn and which loader runs: the whole store's photos narrowed to this customer, or just the
 * viewer's own. The loaded tiles pass through Loaded into the thumbnails. Pressing one keeps its
 * tile in state, and the lightbox draws whatever that state holds.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useLocalData } from '@/components/data';
import { Button } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { fieldReportAccess } from '@/lib/access/field-report-access';
import { FIELD_ACTIVITY_REPORT_COPY, type MerchandisingPhotoTile } from '@/lib/field/activity-reports';
import { smallPhotoUrl, stopPhotoDays } from '@/lib/field/shelf-photos';
import {
  FIELD_REPORT_TABLES,
  loadOwnMerchandisingPhotos,
  loadStoreMerchandisingPhotos,
} from '@/services/field/reports';
import { useAuthStore } from '@/stores/auth-store';
import { OPACITY } from '@/theme/interaction';
import { MerchandisingPhotoLightbox } from './MerchandisingPhotoLightbox';

/**
 * Limits the drawing, not the loading: with ten tiles loaded, six are drawn. "See all" doesn't
 * depend on it and appears from the first photo on.
 */
const SHOWN = 6;
const GALLERY = '/field-merchandising-gallery';

/** What a customer's shelf looked like on the last visits. */
export function CustomerShelfPhotos({ customerId }: { customerId: string }) {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const userId = useAuthStore((state) => state.user?.id ?? '');
  const { can } = usePermission();
  const { storeWide, ownOnly } = fieldReportAccess(can);
  // The tile itself is kept rather than its id, so the lightbox needs no lookup. Null means
  // closed.
  const [open, setOpen] = useState<MerchandisingPhotoTile | null>(null);
  // The own-photos loader takes a user id and the store-wide one doesn't, so a user id is required
  // just for those limited to their own.
  const isShown = Boolean(storeId && customerId && (storeWide || (ownOnly && userId)));
  // The key is null while nothing may be shown. The hook is still called then, because React needs
  // the same hooks in the same order on each render.
  const photos = useLocalData(isShown ? `${storeId} ${customerId} ${storeWide}` : null, FIELD_REPORT_TABLES, () => {
    const { start: fromDate, end: toDate } = stopPhotoDays();
    const period = { storeId, fromDate, toDate };
    // Store-wide access wins if both flags are set, which matches the order of the test in
    // isShown.
    return storeWide
      ? loadStoreMerchandisingPhotos({ ...period, filters: { customerId } })
      : loadOwnMerchandisingPhotos({ ...period, userId, customerId });
  });
  // Must stay below the hooks: returning above them would change how many run once access or the
  // store changes.
  if (!isShown) return null;
  const { customerShelfTitle, customerShelfEmpty } = FIELD_ACTIVITY_REPORT_COPY;
  return (
    <View style={styles.section}>
      <View style={styles.head}>
        <SectionHeading>{customerShelfTitle}</SectionHeading>
        {photos.data?.length ? (
          <Button
            size="sm"
            variant="ghost"
            title="See all"
            accessibilityLabel="See all shelf photos"
            onPress={() => router.push({ pathname: GALLERY, params: { customerId } })}
          />
        ) : null}
      </View>
      <Loaded from={photos} what="the shelf photos">
        {(tiles) =>
          tiles.length === 0 ? (
            <Hint>{customerShelfEmpty}</Hint>
          ) : (
            <View style={styles.photos}>
              {tiles.slice(0, SHOWN).map((tile) => (
                <Pressable
                  key={tile.photoId}
                  role="button"
                  accessibilityLabel={`Open shelf photo from ${tile.businessDate}`}
                  onPress={() => setOpen(tile)}
                  style={({ pressed }) => pressed && styles.pressed}
                >
                  <Image source={{ uri: smallPhotoUrl(tile) }} style={styles.photo} />
                </Pressable>
              ))}
            </View>
          )
        }
      </Loaded>
      <MerchandisingPhotoLightbox photo={open} onClose={() => setOpen(null)} />
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 8 },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  photos: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  photo: { width: 72, height: 72, borderRadius: 12 },
  pressed: { opacity: OPACITY.pressedCard },
});
