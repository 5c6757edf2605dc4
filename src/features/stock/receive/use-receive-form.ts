/*
 * Holds a delivery from the first typed field to the finished receipt. The shared delivery hook
 * supplies the draft, the header, the place and the posting; this one adds the checks, the
 * reference, the dates and the receipt built afterwards. A save runs in a fixed order: check,
 * post, build the receipt and the note from what was posted, then show them. A scanned product
 * enters the same draft as a typed line.
 */
import { useState } from 'react';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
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
import { primaryReceiveUom } from '@/lib/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDelivery, useReceivingDate } from '../workspace/document/use-delivery';
import { useScannedProduct } from '../workspace/document/use-scanned-product';

/**
 * Both papers come from one save and share its reference and its time, so they are set and
 * dismissed together.
 */
export interface SavedReceive {
  receipt: ReceiveReceipt;
  note: GrnDoc;
}

export interface ReceiveHeader {
  supplierId: string;
  invoice: string;
  /** "YYYY-MM-DD"; empty until somebody chooses another day than today. */
  date: string;
}

const NO_HEADER: ReceiveHeader = { supplierId: '', invoice: '', date: '' };

export type ReceiveForm = ReturnType<typeof useReceiveForm>;

export function useReceiveForm() {
  const { snapshot } = useStockloom();
  const { productsById, actorName: actor, floor } = snapshot;
  const { currencyCode } = useOutletMoney();
  const showsCosts = useCanViewCosts();
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  const delivery = useDelivery({ kind: 'receive', header: NO_HEADER, page: floor, textOf: ({ invoice }) => invoice });
  const [saved, setSaved] = useState<SavedReceive | null>(null);
  const { draft, header, placeId } = delivery;
  const { today, shown, date, problem: dateProblem } = useReceivingDate(header.date);
  // A scan that has not waited closes an open receipt first, as the new line would otherwise land
  // in a form nobody sees. One that has waited leaves the receipt alone. Either way the line
  // starts in the product's primary receive unit.
  useScannedProduct(delivery, (product, hasWaited) => {
    if (!hasWaited) setSaved(null);
    draft.scan(product.id, primaryReceiveUom(product).id);
  });

  // The lines, supplier and place are checked before the date, so a date problem is reported only
  // when firstReceiveError finds nothing. Nothing is posted while a problem remains.
  const save = async () => {
    const typed = { supplierId: header.supplierId, placeId, lines: draft.lines };
    const problem = firstReceiveError(typed, productsById, snapshot.openingPlaces) ?? dateProblem;
    if (problem) return showErrorToast(problem);
    // A blank waybill gets a made-up reference here, once, so that the posting, the receipt and
    // the note carry the same one.
    const reference = header.invoice.trim() || defaultInvoiceRef(new Date());
    // Kept in a variable because the posting and both papers need the identical moment.
    const receivedAt = receivedAtFromDate(date, new Date());
    const lines = flattenReceiveLines(typed, productsById);
    const id = await delivery.post({ referenceNumber: reference, receivedAt, lines }, showErrorToast);
    // Null means that nothing was posted. Stopping here leaves saved untouched, so no receipt
    // appears for it.
    if (id === null) return;
    const names = { ...snapshot, currencyCode, showsCosts };
    const receipt = buildReceiveReceiptFromLines({ ...typed, id, invoiceRef: reference, receivedAt, actor }, names);
    const note = buildGrnDoc({ reference, receivedAtIso: receivedAt, receivedBy: actor, storeName }, lines, names);
    setSaved({ receipt, note });
    showSuccessToast(receiveSavedMessage(receipt));
  };

  // The header has to come after the spread, or the raw date, empty until another day is chosen,
  // would reach the date field in place of the one to show.
  return {
    ...delivery,
    header: { ...header, date: shown },
    today,
    currencyCode,
    showsCosts,
    save: () => delivery.once(save),
    saved,
    dismissSaved: () => setSaved(null),
  };
}
