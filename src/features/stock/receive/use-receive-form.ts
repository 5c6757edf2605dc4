import { useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useAttempt } from '@/components/data/use-attempt';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { calendarYmd } from '@/lib/dates/calendar-date';
import {
  buildGrnDoc,
  buildReceiveReceiptFromLines,
  defaultInvoiceRef,
  firstReceiveError,
  flattenReceiveLines,
  type GrnDoc,
  type ReceiveReceipt,
  receivedAtFromDate,
  receiveSavedMessage,
} from '@/lib/stock/receive';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDraftLines, useSingleSave } from '../workspace/document/hooks';

export interface SavedReceive {
  receipt: ReceiveReceipt;
  note: GrnDoc;
}

export interface ReceiveHeader {
  supplierId: string;
  invoice: string;
  placeId: string;
  /** "YYYY-MM-DD" */
  date: string;
}

export function useReceiveForm(onSaved: (saved: SavedReceive) => void) {
  const { snapshot, saveReceive } = useStockloom();
  const { currencyCode } = useOutletMoney();
  const showsCosts = useCanViewCosts();
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  const [typed, setTyped] = useState<ReceiveHeader>(() => ({
    supplierId: '',
    invoice: '',
    placeId: '',
    date: calendarYmd(new Date()),
  }));
  const draft = useDraftLines();
  const { isSaving, once } = useSingleSave();
  const attempt = useAttempt();
  const header = { ...typed, placeId: typed.placeId || (snapshot.floor?.id ?? '') };

  const save = async () => {
    const delivery = { supplierId: header.supplierId, placeId: header.placeId, lines: draft.lines };
    const problem = firstReceiveError(delivery, snapshot.productsById, snapshot.openingPlaces);
    if (problem) return showErrorToast(problem);
    const reference = header.invoice.trim() || defaultInvoiceRef(new Date());
    const receivedAt = receivedAtFromDate(header.date, new Date());
    const lines = flattenReceiveLines(delivery, snapshot.productsById);
    const result = await attempt((idempotencyKey) =>
      saveReceive({ referenceNumber: reference, receivedAt, idempotencyKey, lines }),
    );
    if (!result.ok) return showErrorToast(result.reason);

    const names = { ...snapshot, currencyCode, showsCosts };
    const actor = snapshot.actorName;
    const receipt = buildReceiveReceiptFromLines(
      { ...delivery, id: result.id, invoiceRef: reference, receivedAt, actor },
      names,
    );
    onSaved({
      receipt,
      note: buildGrnDoc({ reference, receivedAtIso: receivedAt, receivedBy: actor, storeName }, lines, names),
    });
    showSuccessToast(receiveSavedMessage(receipt));
  };

  return {
    header,
    changeHeader: (change: Partial<ReceiveHeader>) => setTyped((before) => ({ ...before, ...change })),
    draft,
    currencyCode,
    showsCosts,
    isSaving,
    save: () => once(save),
  };
}
