import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { nowIso } from '@/lib/dates/time';
import {
  draftLinesOf,
  firstTransferError,
  flattenTransferLines,
  type TransferNoteDoc,
  type TransferRoute,
  transferNoteFromLocal,
  transferSavedMessage,
} from '@/lib/stock/transfer';
import { type DraftLine, placeById, type StockloomSnapshot } from '@/lib/stock/workspace';
import {
  isSameTransfer,
  readUnfinishedTransfer,
  type TransferInput,
  takeBackUnfinishedTransfer,
  UNFINISHED_TRANSFER,
} from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { useStockloom } from '../workspace';
import { useDraftLines, useSingleSave } from '../workspace/document/hooks';

export type TransferStart = Partial<TransferRoute> & { productId?: string };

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
  const [chosen, setChosen] = useState(startRoute);
  const draft = useDraftLines(productId);
  const [saved, setSaved] = useState<TransferNoteDoc | null>(null);
  const { isSaving, once } = useSingleSave();
  const unfinished = useLocalData(storeId || null, [UNFINISHED_TRANSFER], () =>
    readUnfinishedTransfer({ storeId, actorUserId }),
  ).data;
  const route = withUsualEnds(chosen, snapshot);
  const typed = { ...route, lines: flattenTransferLines(draft.lines, productsById) };

  const post = async (input: TransferInput, lines: readonly DraftLine[]) => {
    const result = await saveTransfer(input);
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
    const note = transferNoteFromLocal(head, lines, productsById);
    setSaved(note);
    setChosen(route);
    if (isSameTransfer(input, typed)) draft.clear();
    showSuccessToast(
      transferSavedMessage({ fromName, toName, productNames: note.lines.map((line) => line.productName) }),
    );
  };

  const save = async () => {
    // What an unfinished transfer has shipped is missing at the source.
    const problem = firstTransferError(
      { ...route, lines: draft.lines },
      productsById,
      unfinished ? undefined : snapshot.balances,
    );
    return problem ? showErrorToast(problem) : post(typed, draft.lines);
  };

  const takeBack = async () => {
    const failure = await run(takeBackUnfinishedTransfer);
    if (failure) showErrorToast(failure.reason);
    else showInfoToast('Transfer cancelled. Its stock is at the source.');
  };

  return {
    route,
    setRoute: setChosen,
    draft,
    isSaving,
    save: () => once(save),
    saved,
    dismissSaved: () => setSaved(null),
    // Every transfer is unfinished while it is saved.
    unfinished: isSaving ? null : unfinished,
    finishUnfinished: () => unfinished && once(() => post(unfinished.input, draftLinesOf(unfinished.input.lines))),
    cancelUnfinished: () => once(takeBack),
  };
}
