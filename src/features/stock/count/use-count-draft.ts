import { useEffect, useEffectEvent } from 'react';
import { Keyboard } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useRouteText } from '@/components/stock/use-route-text';
import { nowIso } from '@/lib/dates/time';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import {
  afterCounting,
  applyCountProduct,
  beforeScan,
  buildCountPrintRows,
  type CountLine,
  type CountPrintRow,
  countedMapFromLines,
  countHasProduct,
  emptyCountLine,
  firstCountError,
  isUnused,
  nextCountLineKey,
  type ProductsById,
  REPEATED_PRODUCT_REASON,
} from '@/lib/stock/count/lines';
import { counted } from '@/lib/stock/count/texts';
import { looseUom, NO_PLACE_REASON, placeById, qtyAt } from '@/lib/stock/workspace';
import { countRefusal, loadCountPeople, postCount } from '@/services/stock/count';
import { writeKeptDocuments } from '@/services/stock/workspace';
import { heardUpTo } from '@/stores/sync-attention-store';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { keyOfDocument, useKeptDocument } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';
import type { PostedCount } from './CountPostedCard';

const newLine = (productId = ''): CountLine => ({ ...emptyCountLine(nextCountLineKey()), productId });
const beginCount = (): CountDocument => ({
  ...{ lines: [newLine()], place: null, counterId: null, key: null, posted: null },
});

interface CountDocument {
  lines: readonly CountLine[];
  /** The first one, until somebody has chosen or typed: then it stays, whatever becomes of the list. */
  place: { id: string; name: string } | null;
  counterId: string | null;
  key: string | null;
  posted: PostedCount | null;
}

export type CountDraft = ReturnType<typeof useCountDraft>;

/** A count in progress, up to its posting. */
export function useCountDraft() {
  const { hydrate, storeId, actorUserId, actorName, locations, productsById, balances, run } = useStockloom();
  const { can } = usePermission();
  const [askedProductId, askedPlaceId] = [useRouteText('productId'), useRouteText('placeId')];
  const document = useKeptDocument('count', beginCount);
  const { lines, counterId, posted } = document.content;
  const attempt = useAttempt(keyOfDocument(document));
  const listed = lines.filter((line) => line.productId).length;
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
  const booksAt = (placeId = '') => {
    const at = nowIso();
    const heardAt = heardUpTo();
    return (productId: string) => ({ at, heardAt, systemQty: qtyAt(balances, productId, placeId) });
  };
  const draft = useDraftLines(
    {
      content: document.content,
      edit: (change) =>
        document.edit((now) => {
          const { lines, key } = change(now);
          const at = now.place ?? place ?? null;
          return { lines: afterCounting(now.lines, lines, booksAt(at?.id)), key, place: at };
        }),
    },
    newLine,
  );

  // Another screen leads here with a place or a product, also while the count is open.
  const begin = useEffectEvent(async () => {
    const asked = placeById(places, askedPlaceId);
    const now = document.now();
    const isElsewhere = asked !== undefined && asked.id !== (now.place ?? place)?.id;
    const under = now.lines.filter((line) => line.productId && !isUnused(line)).length;
    if (isElsewhere && under > 0) {
      const question = `On ${(now.place ?? place)?.name}, with ${counted(under, 'line')}. Counting ${asked.name} discards it.`;
      const options = { confirmText: 'Discard it', cancelText: 'Go on with it', destructive: true };
      if (!(await confirm('A count is in progress', question, options))) return;
      document.clear();
    }
    if (asked || askedProductId) document.edit(() => ({ posted: null }));
    if (isElsewhere) document.edit(() => ({ place: asked }));
    if (askedProductId) draft.ask(askedProductId);
    if (askedProductId && !countHasProduct(document.now().lines, askedProductId))
      draft.edit((all) => [...all.filter((line) => line.productId), { ...newLine(askedProductId), isAsked: true }]);
  });
  const isReady = hydrate === 'ready' && !document.isLoading;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is asked for is taken once
  useEffect(() => {
    if (isReady) void begin();
  }, [isReady, askedProductId, askedPlaceId]);

  useScannedProduct(document, (product, hasWaited) => {
    if (posted && !hasWaited) document.change(() => ({ posted: null }));
    // A digit that is typed next must not go to the product before.
    Keyboard.dismiss();
    draft.edit((all) => beforeScan(all, product.id, Date.now()));
    draft.scan(product.id, looseUom(product).id);
  });

  const post = async () => {
    const problem = firstCountError(lines, productsById);
    if (problem) return showErrorToast(problem);
    if (!place) return showErrorToast(lostPlaceText(chosen?.name));
    if (!(await confirmEmptied(rows, productsById))) return;
    const count = {
      placeId: place.id,
      counted: countedMapFromLines(lines, productsById),
      books: new Map(lines.flatMap(({ productId, books }) => (books ? [[productId, books]] : []))),
      countedBy: countedById,
      postedBy: actorUserId ?? actorName,
    };
    const result = await attempt(async (key) => {
      await writeKeptDocuments();
      return run((context, snapshot) => postCount(context, snapshot, { ...count, key }));
    });
    if (!result.ok) return showErrorToast(result.reason);
    const ref = formatShortOrderReference(result.id);
    document.clear({ posted: { ...header, ref, at: nowIso(), countLines: result.countLines } });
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
    setPlaceId: (id: string) =>
      document.edit(({ lines }) => ({
        place: placeById(places, id) ?? null,
        lines: lines.map((line) => (line.books ? { ...line, books: booksAt(id)(line.productId) } : line)),
      })),
    people,
    countedById,
    setCounterId: (id: string) => document.edit(() => ({ counterId: id })),
    posted,
    isPosting: document.isSaving,
    isEmpty: listed === 0,
    addLine: draft.add,
    removeLine: draft.remove,
    changeLine: draft.change,
    pickProduct(line: CountLine, productId: string) {
      if (countHasProduct(lines, productId, line.key)) return showErrorToast(REPEATED_PRODUCT_REASON);
      if (line.productId !== productId) draft.change(applyCountProduct(line, productsById.get(productId)));
    },
    post: () => document.once(post),
    discard: listed > 0 && (() => document.discard('count', listed)),
    startAnew: () => document.change(() => ({ posted: null })),
  };
}

/** More would fill the question. */
const MOST_NAMED = 8;

const lostPlaceText = (name?: string) =>
  name ? `${name} can’t be counted on now. Connect, or choose the place that you counted.` : NO_PLACE_REASON;

/** A line starts at 0, so one that was forgotten looks like an empty shelf. */
async function confirmEmptied(rows: readonly CountPrintRow[], products: ProductsById): Promise<boolean> {
  const emptied = rows.filter((row) => row.countedQty === 0 && row.systemQty > 0);
  if (emptied.length === 0) return true;
  const names = emptied.slice(0, MOST_NAMED).map((row) => products.get(row.productId)?.name);
  const others = emptied.length - names.length;
  const which = [...names, ...(others > 0 ? [`${others} more`] : [])].join(', ');
  const message = `Nothing is counted of ${which}. Posting sets that stock to 0.`;
  return confirm('None on the shelf?', message, { confirmText: 'Post count', cancelText: 'Keep counting' });
}
