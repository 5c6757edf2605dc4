import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocalData } from '@/components/data';
import type { FormatDate } from '@/lib/orders/timeline/records';
import {
  buildOrderTimelineContextLocal,
  ORDER_TIMELINE_TABLES,
  SaleNotOnDeviceError,
} from '@/services/orders/timeline';

export interface TimelineSale {
  storeId: string;
  saleId: string;
  currencyCode: string;
  formatDate: FormatDate;
}

/** The story, or null when this device doesn't hold the sale. */
export function useOrderTimeline({ storeId, saleId, currencyCode, formatDate }: TimelineSale) {
  const build = (readOnly: boolean) =>
    buildOrderTimelineContextLocal(storeId, saleId, currencyCode, { readOnly, formatDate });
  const story = useLocalData(`${storeId}|${saleId}|${currencyCode}`, ORDER_TIMELINE_TABLES, () =>
    build(true).catch((error) => (error instanceof SaleNotOnDeviceError ? null : Promise.reject(error))),
  );

  // Missing payments are fetched behind what is shown, and only once: each sync makes the screen read again.
  const hasFetched = useRef(false);
  const lacksPayments = story.status === 'ready' && story.data?.commercial.allocationsIncomplete;
  const fetchPayments = useEffectEvent(() => build(false).then(story.retry, story.retry));
  useEffect(() => {
    if (!lacksPayments || hasFetched.current) return;
    hasFetched.current = true;
    void fetchPayments();
  }, [lacksPayments]);
  return story;
}
