import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useAttempt } from '@/components/data/use-attempt';
import { useNow } from '@/components/dates/use-now';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { newId } from '@/lib/ids';
import {
  buildGrnDoc,
  buildReceiveReceiptFromLines,
  defaultInvoiceRef,
  filledReceiveLines,
  firstReceiveError,
  flattenReceiveLines,
  type GrnDoc,
  type ReceiveReceipt,
  receivedAtFromDate,
  receiveSavedMessage,
} from '@/lib/stock/receive';
import {
  type DraftLine,
  emptyDraftLine,
  type FlatLine,
  lineCountLabel,
  type PostedGoods,
  primaryReceiveUom,
  qtyByUomFromBase,
} from '@/lib/stock/workspace';
import { writeKeptDocuments } from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { type PostedBefore, splitFromPosted } from '../workspace/document/PostedNotice';
import { keyOfDocument, useKeptDocument } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';

export interface SavedReceive {
  receipt: ReceiveReceipt;
  note: GrnDoc;
}

export interface ReceiveHeader {
  supplierId: string;
  invoice: string;
  placeId: string;
  /** "YYYY-MM-DD"; empty until somebody chooses another day than today. */
  date: string;
}

interface ReceiveDocument {
  header: ReceiveHeader;
  lines: readonly DraftLine[];
  /** Since the first line, so that a second tab that finds these lines saves the same delivery; and what was asked for first. */
  key: string | null;
  firstSent?: readonly FlatLine[];
  posted?: PostedBefore | null;
}

const beginReceive = (): ReceiveDocument => ({
  header: { supplierId: '', invoice: '', placeId: '', date: '' },
  lines: [emptyDraftLine()],
  key: null,
});

export function useReceiveForm(onSaved: (saved: SavedReceive) => void) {
  const { snapshot, saveReceive } = useStockloom();
  const { productsById } = snapshot;
  const { currencyCode } = useOutletMoney();
  const showsCosts = useCanViewCosts();
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  const today = calendarYmd(new Date(useNow(60_000)));
  const document = useKeptDocument('receive', beginReceive);
  const { header: typed, posted } = document.content;
  const draft = useDraftLines(document.content.lines, (change) =>
    document.edit(({ lines, key }) => ({ lines: change(lines), key: key ?? newId() })),
  );
  const attempt = useAttempt(keyOfDocument(document));
  const header = { ...typed, placeId: typed.placeId || (snapshot.floor?.id ?? '') };
  useScannedProduct((product) => draft.scan(product.id, primaryReceiveUom(product).id), document.isLoading);

  const save = async () => {
    const delivery = { supplierId: header.supplierId, placeId: header.placeId, lines: document.content.lines };
    const problem = firstReceiveError(delivery, productsById, snapshot.openingPlaces);
    if (problem) return showErrorToast(problem);
    const reference = header.invoice.trim() || defaultInvoiceRef(new Date());
    const receivedAt = receivedAtFromDate(header.date, new Date());
    const lines = flattenReceiveLines(delivery, productsById);
    const result = await attempt(async (idempotencyKey) => {
      await writeKeptDocuments();
      const { firstSent } = document.now();
      return saveReceive({ referenceNumber: reference, receivedAt, idempotencyKey, firstSent, lines });
    });
    if (!result.ok) {
      if (result.posted) return leaveTheRest(lines, result.posted);
      if (result.stage) document.change(({ firstSent = lines }) => ({ firstSent }));
      return showErrorToast(result.reason);
    }

    const names = { ...snapshot, currencyCode, showsCosts };
    const actor = snapshot.actorName;
    const receipt = buildReceiveReceiptFromLines(
      { ...delivery, id: result.id, invoiceRef: reference, receivedAt, actor },
      names,
    );
    document.clear();
    onSaved({
      receipt,
      note: buildGrnDoc({ reference, receivedAtIso: receivedAt, receivedBy: actor, storeName }, lines, names),
    });
    showSuccessToast(receiveSavedMessage(receipt));
  };

  /** What was posted before isn't received again. */
  const leaveTheRest = (lines: readonly FlatLine[], goods: PostedGoods) => {
    const { more, before } = splitFromPosted(lines, goods, productsById);
    const rest = more.flatMap(([id, quantity]) => {
      const product = productsById.get(id);
      return product ? { ...emptyDraftLine(id), qtyByUom: qtyByUomFromBase(product, quantity) } : [];
    });
    document.change(() => ({
      lines: rest.length > 0 ? rest : [emptyDraftLine()],
      firstSent: undefined,
      posted: before,
    }));
  };

  const filled = filledReceiveLines(document.content.lines, productsById).length;
  const discard = async () => {
    const message = `What was typed on ${lineCountLabel(filled)} will be lost.`;
    if (await confirm('Discard this delivery?', message, { confirmText: 'Discard', destructive: true }))
      document.clear();
  };

  return {
    header: { ...header, date: header.date || today },
    changeHeader: (change: Partial<ReceiveHeader>) =>
      document.edit(({ header }) => ({ header: { ...header, ...change } })),
    draft,
    currencyCode,
    showsCosts,
    posted,
    dismissPosted: () => document.edit(() => ({ posted: null })),
    isLoading: document.isLoading,
    isSaving: document.isSaving,
    save: () => document.once(save),
    discard: filled > 0 && discard,
  };
}
