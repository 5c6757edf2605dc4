/*
 * Shows shelf photos for a period, either of one customer or of all. The route's customer decides
 * the starting period and remounts the gallery. Its state and the user's rights are gathered into
 * one request, which serves both as the reading's key and as the input of `loadTiles`. That takes
 * a rep's own photos from the device, and for those who may see the whole outlet it joins the
 * server's answer with the device's.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { MerchandisingPhotoGrid } from '@/components/field/photos/MerchandisingPhotoGrid';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportFrame } from '@/components/report/frame';
import { fieldReportAccess } from '@/lib/access/field-report-access';
import { serverOrDevice } from '@/lib/async/server-or-device';
import {
  FIELD_ACTIVITY_REPORT_COPY,
  galleryTilesFromApiRows,
  type MerchandisingPhotoTile,
} from '@/lib/field/activity-reports';
import { stopPhotoDays } from '@/lib/field/shelf-photos';
import { customRangeId } from '@/lib/reports/date-range-id';
import { REPORT_HUB_HREF } from '@/lib/reports/hub';
import type { MerchantReportQuery } from '@/lib/reports/merchant/query';
import { loadOwnMerchandisingPhotos, loadStoreMerchandisingPhotos } from '@/services/field/reports';
import { fetchMerchantReportData, UnsupportedAllDatesError } from '@/services/reports/merchant/data';
import { useAuthStore } from '@/stores/auth-store';
import { fieldPeriodOf } from './period';

/** A sale brings no photo. */
const TABLES = ['agent_visit_activities'];

interface Asked {
  storeId: string;
  merchantId: string | null;
  userId: string;
  /**
   * Null asks for the photos of all customers.
   */
  customerId: string | null;
  timezone: string;
  storeWide: boolean;
  rangeId: string;
}

interface Shown {
  tiles: MerchandisingPhotoTile[];
  /**
   * A remark on the answer, shown as the frame's sync message; null when there is none.
   */
  notice: string | null;
}

/** Managers see what the server knows of the whole outlet, and until it answers what this device does. */
async function loadTiles(asked: Asked, later: (shown: Shown) => void): Promise<Shown> {
  const { storeId, customerId, merchantId, storeWide, userId, rangeId, timezone } = asked;
  const { fromDate, toDate } = fieldPeriodOf(rangeId, timezone);
  const period = { storeId, timezone, fromDate, toDate };
  // Whoever may see only their own photos gets them from the device alone; the server isn't asked.
  if (!storeWide) return { tiles: await loadOwnMerchandisingPhotos({ ...period, userId, customerId }), notice: null };
  // A function, so that the device is read when it is called and not before.
  const readDevice = async () => ({
    tiles: await loadStoreMerchandisingPhotos({ ...period, filters: { customerId } }),
    notice: null,
  });
  // The server's report is asked for by merchant, so without that id the device's photos are the
  // whole answer.
  if (!merchantId) return readDevice();
  // Both ends are needed for a bounded query; if either is missing, all dates are asked for.
  const days = fromDate && toDate ? { from: fromDate, to: toDate } : { all_dates: true };
  // Spreading null adds nothing, so without a customer the field is absent from the query instead
  // of being null.
  const query = { ...days, store_id: storeId, ...(customerId && { customer_id: customerId }) };
  // The server request is already under way here, while the device read is handed over unstarted.
  // `later` lets a further result reach the screen after the first one.
  return serverOrDevice(askServer(merchantId, query), readDevice, later);
}

async function askServer(merchantId: string, query: MerchantReportQuery): Promise<Shown> {
  try {
    const quietly = { suppressPermissionDenied: true };
    const answer = await fetchMerchantReportData(merchantId, 'field_merchandising_gallery', query, quietly);
    return {
      tiles: galleryTilesFromApiRows(answer.rows ?? []),
      notice: answer.truncated ? 'Only the newest photos of this period are shown.' : null,
    };
  } catch (error) {
    // This refusal is returned as an answer, with its message as the notice, so the reader learns
    // why there are no photos. Other errors are thrown on to `serverOrDevice`.
    if (error instanceof UnsupportedAllDatesError) return { tiles: [], notice: error.message };
    throw error;
  }
}

/** The shelves of the outlet's customers, as its reps photographed them. */
export function FieldMerchandisingGalleryScreen() {
  const params = useLocalSearchParams<{ customerId?: string | string[] }>();
  // The parameter may be absent, a string or an array: ['c7', 'c8'] gives 'c7', and blanks give
  // null, the same as no customer.
  const customerId = [params.customerId].flat()[0]?.trim() || null;
  // A tab stays open: the period and the filters of the last stop aren't this one's.
  return <Gallery key={customerId} customerId={customerId} />;
}

function Gallery({ customerId }: { customerId: string | null }) {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const merchantId = useAuthStore((state) => state.selectedStore?.merchant_id ?? null);
  const userId = useAuthStore((state) => state.user?.id ?? '');
  const { can } = usePermission();
  const { storeWide, ownOnly } = fieldReportAccess(can);
  const timezone = useStoreTimezone(storeId);
  const today = useBusinessToday(timezone);
  // Worked out once per mount, so the default period offered to the frame stays put while the
  // screen is open, even past midnight.
  const [startRangeId] = useState(() => (customerId ? customRangeId(stopPhotoDays()) : 'thisMonth'));
  const [rangeId, setRangeId] = useState(startRangeId);
  const goBack = useSafeBackHandler(REPORT_HUB_HREF);
  // Reading one's own photos goes by user id, so that is required there; the view of the whole
  // outlet does without it.
  const isAllowed = Boolean(storeId && (storeWide || (ownOnly && userId)));
  // `loadTiles` doesn't read `today`. It is here to change the key when the business day turns, so
  // that a period such as "thisMonth" is worked out and read again.
  const asked = { storeId, merchantId, userId, customerId, timezone, storeWide, rangeId, today };
  const reading = useLocalData<Shown>(isAllowed ? JSON.stringify(asked) : null, TABLES, (_signal, later) =>
    loadTiles(asked, later),
  );
  const { galleryTitle, gallerySubtitle, ownGallerySubtitle } = FIELD_ACTIVITY_REPORT_COPY;
  // The name comes from the first photo, so a customer without photos in the period leaves the
  // general subtitle in place.
  const stopName = customerId && reading.data?.tiles[0]?.customerName;
  return (
    <ReportFrame
      title={galleryTitle}
      subtitle={stopName || (storeWide ? gallerySubtitle : ownGallerySubtitle)}
      onBack={goBack}
      columnPrefsId="field_merchandising_gallery"
      standardDateFilter
      dateRangeId={rangeId}
      defaultDateRangeId={startRangeId}
      onDateRangeSelect={setRangeId}
      timezone={timezone}
      reading={isAllowed ? reading : undefined}
      syncMessage={reading.data?.notice}
    >
      {isAllowed ? (
        <MerchandisingPhotoGrid tiles={reading.data?.tiles ?? []} />
      ) : (
        <EmptyState icon="lock-closed-outline" title="Your role doesn’t open the shelf photos" />
      )}
    </ReportFrame>
  );
}
