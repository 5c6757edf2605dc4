import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import {
  draftLinesOf,
  firstTransferError,
  flattenTransferLines,
  type TransferNoteDoc,
  type TransferRoute,
  transferNoteFromLocal,
  transferSavedMessage,
} from '@/lib/stock/transfer';
import {
  type DraftLine,
  emptyDraftLine,
  lineCountLabel,
  placeById,
  primaryReceiveUom,
  type StockloomSnapshot,
} from '@/lib/stock/workspace';
import {
  isSameTransfer,
  readUnfinishedTransfer,
  type TransferInput,
  takeBackUnfinishedTransfer,
  UNFINISHED_TRANSFER,
  writeKeptDocuments,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { keyOfDocument, useKeptDocument } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';

export type TransferStart = Partial<TransferRoute> & { productId?: string };

interface TransferDocument {
  /** What was chosen of it. */
  route: Partial<TransferRoute>;
  lines: readonly DraftLine[];
  /** Since the first line, so that a second tab that finds these lines saves the same transfer. */
  key: string | null;
}

/** An end that wasn't chosen is the usual one: goods go from the warehouse to the Floor, and to anywhere else from it. */
function withUsualEnds(
  { fromPlaceId, toPlaceId }: Partial<TransferRoute>,
  { floor, locations }: StockloomSnapshot,
): TransferRoute {
  const floorId = floor?.id ?? '';
  const warehouseId = locations.find((place) => place.locationType === 'warehouse')?.id;
  const usualSource = toPlaceId && toPlaceId !== floorId ? floorId : (warehouseId ?? (toPlaceId ? '' : floorId));
  const from = fromPlaceId ?? usualSource;
  return { fromPlaceId: from, toPlaceId: toPlaceId ?? (from === floorId ? '' : floorId) };
}

export function useTransferForm({ productId, ...startRoute }: TransferStart) {
  const { snapshot, saveTransfer, run } = useStockloom();
  const { storeId, actorUserId, productsById } = snapshot;
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  // What another screen leads to with a product or places of its own goes with this one.
  const isOwn = Boolean(productId || startRoute.fromPlaceId || startRoute.toPlaceId);
  const document = useKeptDocument<TransferDocument>(isOwn ? null : 'transfer', () => ({
    route: startRoute,
    lines: [emptyDraftLine(productId)],
    key: null,
  }));
  const { lines } = document.content;
  const draft = useDraftLines(lines, (change) =>
    document.edit(({ lines, key }) => ({ lines: change(lines), key: key ?? newId() })),
  );
  const attempt = useAttempt(keyOfDocument(document));
  const [saved, setSaved] = useState<TransferNoteDoc | null>(null);
  const unfinished = useLocalData(storeId || null, [UNFINISHED_TRANSFER], () =>
    readUnfinishedTransfer({ storeId, actorUserId }),
  ).data;
  const route = withUsualEnds(document.content.route, snapshot);
  const typed = { ...route, lines: flattenTransferLines(lines, productsById) };
  useScannedProduct((product) => draft.scan(product.id, primaryReceiveUom(product).id), document.isLoading);
  useLeaveQuestion({ isAsked: isOwn && typed.lines.length > 0, message: 'This transfer hasn’t been saved.' });

  const post = async (input: TransferInput, of: readonly DraftLine[]) => {
    const result = await attempt(async (key) => {
      await writeKeptDocuments();
      return saveTransfer(input, key);
    });
    if (!result.ok) return showErrorToast(result.reason);
    const fromName = placeById(snapshot.locations, input.fromPlaceId)?.name ?? 'Source';
    const toName = placeById(snapshot.locations, input.toPlaceId)?.name ?? 'Destination';
    const head = {
      ref: result.ref ?? result.id,
      fromName,
      toName,
      storeName,
      actor: snapshot.actorName,
      when: nowIso(),
    };
    const note = transferNoteFromLocal(head, of, productsById);
    setSaved(note);
    if (isSameTransfer(input, typed)) document.change(() => ({ route, lines: [emptyDraftLine()] }));
    showSuccessToast(
      transferSavedMessage({ fromName, toName, productNames: note.lines.map((line) => line.productName) }),
    );
  };

  const save = async () => {
    // What an unfinished transfer has shipped is missing at the source.
    const problem = firstTransferError({ ...route, lines }, productsById, unfinished ? undefined : snapshot.balances);
    return problem ? showErrorToast(problem) : post(typed, lines);
  };

  const takeBack = async () => {
    const failure = await run(takeBackUnfinishedTransfer);
    if (failure) return showErrorToast(failure.reason);
    // Its key may be this form's, whose next save is another transfer.
    document.change(() => ({ key: newId() }));
    showInfoToast('Transfer cancelled. Its stock is at the source.');
  };

  const discard = async () => {
    const message = `What was typed on ${lineCountLabel(lines.length)} will be lost.`;
    if (await confirm('Discard this transfer?', message, { confirmText: 'Discard', destructive: true }))
      document.clear();
  };

  return {
    route,
    setRoute: (chosen: TransferRoute) => document.edit(() => ({ route: chosen })),
    draft,
    isLoading: document.isLoading,
    isSaving: document.isSaving,
    save: () => document.once(save),
    discard: typed.lines.length > 0 && discard,
    saved,
    dismissSaved: () => setSaved(null),
    // Every transfer is unfinished while it is saved.
    unfinished: document.isSaving ? null : unfinished,
    finishUnfinished: () =>
      unfinished && document.once(() => post(unfinished.input, draftLinesOf(unfinished.input.lines))),
    cancelUnfinished: () => document.once(takeBack),
  };
}
