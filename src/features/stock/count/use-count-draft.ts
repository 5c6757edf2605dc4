import { useEffect, useEffectEvent } from 'react';
import { Keyboard } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useRouteText } from '@/components/stock/use-route-text';
import { newId } from '@/lib/ids';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import {
  applyCountProduct,
  buildCountPrintRows,
  type CountLine,
  type CountPrintRow,
  countedMapFromLines,
  countHasProduct,
  emptyCountLine,
  firstCountError,
  nextCountLineKey,
  REPEATED_PRODUCT_REASON,
} from '@/lib/stock/count/lines';
import { counted } from '@/lib/stock/count/texts';
import { baseUom, NO_PLACE_REASON, placeById, type QtyByUom } from '@/lib/stock/workspace';
import { countRefusal, loadCountPeople, postCount } from '@/services/stock/count';
import { writeKeptDocuments } from '@/services/stock/workspace';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { keyOfDocument, useKeptDocument } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';
import type { PostedCount } from './CountPostedCard';

const newLine = (productId = ''): CountLine => ({ ...emptyCountLine(nextCountLineKey()), productId });

interface CountDocument {
  lines: readonly CountLine[];
  /** The first one, until somebody has chosen or typed: then it stays, whatever becomes of the list. */
  place: { id: string; name: string } | null;
  counterId: string | null;
  /** Since the first line, so that a second tab that finds these lines posts the same count. */
  key: string | null;
  posted: PostedCount | null;
}

export type CountDraft = ReturnType<typeof useCountDraft>;

/** A count in progress, up to its posting. */
export function useCountDraft() {
  const { hydrate, storeId, actorUserId, actorName, locations, productsById, balances, run } = useStockloom();
  const { can } = usePermission();
  const [askedProductId, askedPlaceId] = [useRouteText('productId'), useRouteText('placeId')];
  const document = useKeptDocument<CountDocument>('count', () => ({
    ...{ lines: [newLine()], place: null, counterId: null, key: null, posted: null },
  }));
  const { lines, counterId, posted } = document.content;
  const attempt = useAttempt(keyOfDocument(document));
  const { data: people = [] } = useLocalData(
    storeId ? `count-people:${storeId}` : null,
    ['store_members', 'users'],
    () => loadCountPeople(storeId),
  );

  const places = locations.filter((candidate) => !countRefusal(can, candidate));
  const chosen = document.content.place;
  const place = chosen ? placeById(places, chosen.id) : places[0];
  const countedById = counterId ?? actorUserId ?? '';
  const rows = buildCountPrintRows(lines, productsById, balances, place?.id ?? '');
  const header = {
    placeName: place?.name ?? '',
    countedBy: people.find(({ id }) => id === countedById)?.name ?? actorName,
    postedBy: actorName,
  };
  const editLines = (change: (lines: readonly CountLine[]) => readonly CountLine[]) =>
    document.edit((now) => ({ lines: change(now.lines), place: now.place ?? place ?? null, key: now.key ?? newId() }));
  const edit = (key: string, change: (line: CountLine) => CountLine) =>
    editLines((now) => now.map((line) => (line.key === key ? change(line) : line)));
  const draft = useDraftLines(lines, editLines);

  // Another screen leads here with a place or a product, also while the count is open.
  const begin = useEffectEvent(async () => {
    const asked = placeById(places, askedPlaceId);
    const now = document.now();
    const isElsewhere = asked !== undefined && asked.id !== (now.place ?? place)?.id;
    const under = now.lines.filter(({ productId }) => productId).length;
    if (isElsewhere && under > 0) {
      const question = `On ${(now.place ?? place)?.name}, with ${counted(under, 'line')}. Counting ${asked.name} discards it.`;
      const options = { confirmText: 'Discard it', cancelText: 'Go on with it', destructive: true };
      if (!(await confirm('A count is in progress', question, options))) return;
      document.clear();
    }
    if (asked || askedProductId) document.edit(() => ({ posted: null }));
    if (isElsewhere) document.edit(() => ({ place: asked }));
    if (askedProductId && !countHasProduct(document.now().lines, askedProductId))
      editLines((all) => [...all.filter((line) => line.productId), newLine(askedProductId)]);
  });
  const isReady = hydrate === 'ready' && !document.isLoading;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is asked for is taken once
  useEffect(() => {
    if (isReady) void begin();
  }, [isReady, askedProductId, askedPlaceId]);

  useScannedProduct((product) => {
    if (posted) return;
    // A digit that is typed next must not go to the product before.
    Keyboard.dismiss();
    draft.scan(product.id, baseUom(product).id);
  }, document.isLoading);

  const post = async () => {
    const problem = firstCountError(lines, productsById);
    if (problem) return showErrorToast(problem);
    if (!place) return showErrorToast(lostPlaceText(chosen?.name));
    if (!(await confirmEmptied(rows))) return;
    const count = {
      placeId: place.id,
      counted: countedMapFromLines(lines, productsById),
      countedBy: countedById,
      postedBy: actorUserId ?? actorName,
    };
    const result = await attempt(async (key) => {
      await writeKeptDocuments();
      return run((context, snapshot) => postCount(context, snapshot, { ...count, key }));
    });
    if (!result.ok) return showErrorToast(result.reason);
    const ref = formatShortOrderReference(result.id);
    document.change(() => ({
      lines: [newLine()],
      posted: { ...header, ref, at: new Date().toISOString(), countLines: result.countLines },
    }));
  };

  return {
    isLoading: document.isLoading,
    lines: draft.lines,
    rows,
    header,
    places,
    place,
    /** Chosen before, and not to be counted on now. */
    lostPlace: isReady && chosen && !place ? lostPlaceText(chosen.name) : null,
    setPlaceId: (id: string) => document.edit(() => ({ place: placeById(places, id) ?? null })),
    people,
    countedById,
    setCounterId: (id: string) => document.edit(() => ({ counterId: id })),
    posted,
    isPosting: document.isSaving,
    isEmpty: lines.every((line) => !line.productId),
    addLine: () => editLines((now) => [...now, newLine()]),
    removeLine: (key: string) => editLines((now) => now.filter((line) => line.key !== key)),
    setQuantities: (key: string, qtyByUom: QtyByUom) => edit(key, (line) => ({ ...line, qtyByUom })),
    pickProduct(key: string, productId: string) {
      if (countHasProduct(lines, productId, key)) return showErrorToast(REPEATED_PRODUCT_REASON);
      edit(key, (line) =>
        line.productId === productId ? line : applyCountProduct(line, productsById.get(productId), 0),
      );
    },
    post: () => document.once(post),
    async discard() {
      const question = `What was counted on ${counted(lines.length, 'line')} will be lost.`;
      const options = { confirmText: 'Discard', destructive: true };
      if (await confirm('Discard this count?', question, options))
        document.change(() => ({ lines: [newLine()], key: null }));
    },
    startAnew: () => document.change(() => ({ posted: null })),
  };
}

const lostPlaceText = (name?: string) =>
  name ? `${name} can’t be counted on now. Connect, or choose the place that you counted.` : NO_PLACE_REASON;

/** A line starts at 0, so one that was forgotten looks like an empty shelf. */
async function confirmEmptied(rows: readonly CountPrintRow[]): Promise<boolean> {
  const emptied = rows.filter((row) => row.countedQty === 0 && row.systemQty > 0).length;
  if (emptied === 0) return true;
  const message = `Nothing is counted for ${counted(emptied, 'product')} in stock. Posting sets that stock to 0.`;
  return confirm('None on the shelf?', message, { confirmText: 'Post count', cancelText: 'Keep counting' });
}
