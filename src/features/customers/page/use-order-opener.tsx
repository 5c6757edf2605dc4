/*
 * Loads a linked order and shows it in a preview modal, which is handed back as an element for the
 * screen to render. One state value drives the modal: null is closed, 'loading' is open without a
 * detail, and a SaleDetail is open and filled.
 */
import { useRef, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { OrderTimelinePreviewModal } from '@/components/receipts/OrderTimelinePreviewModal';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { messageOr } from '@/lib/values/error-message';
import { withLinkedPaymentMoneyLabel } from '@/services/receivables/linked-money';
import { getSaleDetail } from '@/services/sales/records/sale-records';

/**
 * A missing order is thrown as an error, so it takes the same way out as a failed request.
 */
async function loadOrder(storeId: string, saleId: string): Promise<SaleDetail> {
  const detail = await getSaleDetail(storeId, saleId);
  if (!detail) throw new Error('Could not load order details');
  return withLinkedPaymentMoneyLabel(detail);
}

export function useOrderOpener(storeId: string, currencyCode: string) {
  const [shown, setShown] = useState<SaleDetail | 'loading' | null>(null);
  // The sale last asked for. An answer is shown if it still matches, so one that arrives after
  // closing, or after another order was opened, is dropped. It is a ref because a late callback
  // would see the state of its own render.
  const wanted = useRef<string | null>(null);

  function close() {
    wanted.current = null;
    setShown(null);
  }

  function openPreview(saleId: string) {
    wanted.current = saleId;
    setShown('loading');
    loadOrder(storeId, saleId).then(
      (detail) => wanted.current === saleId && setShown(detail),
      (error) => {
        console.error('[CustomerDetailScreen] Failed to load linked order', error);
        close();
        showErrorToast(messageOr(error, 'Failed to load order details'));
      },
    );
  }

  return {
    openPreview,
    openTimeline: (saleId: string) => openOrderTimeline(saleId, storeId),
    preview: (
      <OrderTimelinePreviewModal
        visible={shown !== null}
        loading={shown === 'loading'}
        detail={shown === 'loading' ? null : shown}
        storeId={storeId}
        currencyCode={currencyCode}
        onClose={close}
      />
    ),
  };
}
