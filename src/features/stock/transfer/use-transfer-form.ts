import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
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
  afterPosted,
  type DraftLine,
  emptyDraftLine,
  type PostedGoods,
  placeById,
  primaryReceiveUom,
  type StockloomSnapshot,
} from '@/lib/stock/workspace';
import {
  type CommandFailure,
  readUnfinishedTransfer,
  type TransferInput,
  takeBackUnfinishedTransfer,
  UNFINISHED_TRANSFER,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { type KeptContent, useKeptDocument } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';

export type TransferStart = Partial<TransferRoute> & { productId?: string };

/** An end that wasn't chosen is the usual one: goods go from the warehouse to the Floor, and to anywhere else from it. */
function withUsualEnds(
  { fromPlaceId, toPlaceId }: Partial<TransferRoute>,
  { floor, locations }: StockloomSnapshot,
): TransferRoute {
  const floorId = floor?.id ?? '';
  const warehouseId = locations.find((place) => place.locationType === 'warehouse')?.id;
  const usualSource = toPlaceId && toPlaceId !== floorId ? floorId : (warehouseId ?? (toPlaceId ? '' : floorId));
  const from = fromPlaceId || usualSource;
  return { fromPlaceId: from, toPlaceId: toPlaceId || (from === floorId ? '' : floorId) };
}

const placeOf = ({ fromPlaceId: id, toPlaceId: toId }: TransferRoute) => ({ id, toId });

export function useTransferForm({ productId, ...startRoute }: TransferStart) {
  const { snapshot, saveTransfer, run } = useStockloom();
  const { storeId, actorUserId, productsById } = snapshot;
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  // What another screen leads to with a product or places of its own goes with this one.
  const isOwn = Boolean(productId || startRoute.fromPlaceId || startRoute.toPlaceId);
  const document = useKeptDocument<KeptContent>({
    kind: isOwn ? null : 'transfer',
    begin: () => ({ lines: [emptyDraftLine(productId)], key: null }),
    page: placeOf(withUsualEnds(startRoute, snapshot)),
  });
  const { lines, place } = document.content;
  const [saved, setSaved] = useState<TransferNoteDoc | null>(null);
  // After a restart the outlet is known before the person, whose transfer it is.
  const whose = storeId && actorUserId ? `${storeId}:${actorUserId}` : null;
  const unfinished = useLocalData(whose, [UNFINISHED_TRANSFER], () =>
    readUnfinishedTransfer({ storeId, actorUserId }),
  ).data;
  const route = withUsualEnds({ fromPlaceId: place?.id, toPlaceId: place?.toId }, snapshot);
  const draft = useDraftLines(document, emptyDraftLine);
  const typed = { ...route, lines: flattenTransferLines(lines, productsById) };
  useScannedProduct(document, (product) => draft.scan(product.id, primaryReceiveUom(product).id));
  useLeaveQuestion({ isAsked: isOwn && !document.isEmpty, message: 'This transfer hasn’t been saved.' });

  /** What has gone this way isn't moved again. */
  const takeOff = (moved: PostedGoods) => {
    const isThisWay = moved.fromPlaceId === route.fromPlaceId && moved.placeId === route.toPlaceId;
    return isThisWay ? afterPosted(typed.lines, moved, productsById) : null;
  };
  const tellFailure = ({ reason, posted }: CommandFailure) => {
    const left = posted && takeOff(posted);
    if (left) document.change(() => left);
    showErrorToast(reason);
  };

  const post = async (input: TransferInput, of: readonly DraftLine[]) => {
    const result = await document.attempt((key) => saveTransfer(input, key));
    if (!result.ok) return tellFailure(result);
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
    const left = takeOff({ ...input, at: null, placeId: input.toPlaceId });
    if (left) document.clear({ place: document.now().place, lines: left.lines });
    showSuccessToast(
      transferSavedMessage({ fromName, toName, productNames: note.lines.map((line) => line.productName) }),
    );
  };

  const save = async () => {
    // What an unfinished transfer has shipped is missing at the source.
    const ifThere = (id: string) => placeById(snapshot.locations, id)?.id ?? '';
    const ends = { fromPlaceId: ifThere(route.fromPlaceId), toPlaceId: ifThere(route.toPlaceId) };
    const problem = firstTransferError({ ...ends, lines }, productsById, unfinished ? undefined : snapshot.balances);
    return problem ? showErrorToast(problem) : post(typed, lines);
  };

  const takeBack = async () => {
    const failure = await run(takeBackUnfinishedTransfer);
    // Its key may be this form's, whose next save is another transfer.
    if (!failure || failure.isDone) document.change(() => ({ key: newId() }));
    if (failure) return tellFailure(failure);
    showInfoToast('Transfer cancelled. Its stock is at the source.');
  };

  return {
    ...document,
    route,
    setRoute: (chosen: TransferRoute) => document.choose(placeOf(chosen)),
    draft,
    save: () => document.once(save),
    discard: !document.isEmpty && (() => document.discard('transfer')),
    posted: document.content.posted,
    /** It goes with the page. */
    isOwn,
    saved,
    dismissSaved: () => setSaved(null),
    // Every transfer is unfinished while it is saved.
    unfinished: document.isSaving ? null : unfinished,
    finishUnfinished: () =>
      unfinished && document.once(() => post(unfinished.input, draftLinesOf(unfinished.input.lines))),
    cancelUnfinished: () => document.once(takeBack),
  };
}
