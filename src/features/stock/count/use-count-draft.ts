/*
 * Holds a stock count from its first line to its posting, and hands the screen the lines, the
 * choices and the actions. The kept document is the one source of lines, place and counter; the
 * print rows and the header are worked out from it at each render. Typing, picking and scanning
 * change it through the draft, which also notes what the books said at that moment. Posting then
 * checks the lines, settles doubtful units, asks about emptied shelves, and clears the document
 * once the posting has succeeded.
 */
import { Keyboard } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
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
import { unitDoubts } from '@/lib/stock/count/units';
import { looseUom, NO_PLACE_REASON, placeById, qtyAt } from '@/lib/stock/workspace';
import { countRefusal, loadCountPeople, postCount } from '@/services/stock/count';
import { heardUpTo } from '@/stores/sync-attention-store';
import { useStockloom } from '../workspace';
import { useDraftLines } from '../workspace/document/hooks';
import { type KeptContent, useKeptDocument, useLeadingPage } from '../workspace/document/use-kept-document';
import { useScannedProduct } from '../workspace/document/use-scanned-product';
import type { PostedCount } from './CountPostedCard';
import { MOST_NAMED, settleUnits } from './settle-units';

const newLine = (productId = ''): CountLine => ({ ...emptyCountLine(nextCountLineKey()), productId });
const beginCount = (): CountDocument => ({ lines: [newLine()], counterId: null, key: null });

interface CountDocument extends KeptContent<CountLine, PostedCount> {
  counterId: string | null;
}

export type CountDraft = ReturnType<typeof useCountDraft>;

/** A count in progress, up to its posting. */
export function useCountDraft() {
  const { hydrate, storeId, actorUserId, actorName, locations, productsById, balances, run } = useStockloom();
  const { can, loading } = usePermission();
  // Places where this person may not count are left out here, so the rest of the hook can take a
  // place found in this list as allowed.
  const places = locations.filter((candidate) => !countRefusal(can, candidate));
  const document = useKeptDocument<CountDocument>({
    kind: 'count',
    begin: beginCount,
    page: places[0],
    // A line counts as typed once it has a product and has been used; the blank line that a new
    // count begins with does not.
    isTyped: (line) => line.productId !== '' && !isUnused(line),
  });
  // Without the rights, which take a moment, there seems to be no warehouse.
  const isLoading = document.isLoading || loading;
  const { lines, counterId, posted } = document.content;
  // Lines with a product count here even at 0. It decides whether there is something to discard
  // and whether startAnew may clear the document.
  const listed = lines.filter((line) => line.productId).length;
  const { data: people = [] } = useLocalData(
    storeId ? `count-people:${storeId}` : null,
    ['store_members', 'users'],
    () => loadCountPeople(storeId),
  );

  // The kept place may have dropped out of places, through a changed right for instance. Then
  // place is undefined while kept still has the name, which is what lostPlace is told from.
  const kept = document.content.place;
  const place = placeById(places, kept?.id);
  // Until a counter is chosen, counterId is null and the acting user stands as the one who
  // counted.
  const countedById = counterId ?? actorUserId ?? '';
  const rows = buildCountPrintRows(lines, productsById, balances, place?.id ?? '');
  const header = {
    placeName: place?.name ?? '',
    countedBy: people.find(({ id }) => id === countedById)?.name ?? actorName,
    postedBy: actorName,
  };
  // The time and heardAt are taken once, when this is called, and not for each product. Lines that
  // are stamped by the same reader therefore share one moment, and only systemQty differs between
  // them.
  const booksAt = (placeId = '') => {
    const at = nowIso();
    const heardAt = heardUpTo();
    return (productId: string) => ({ at, heardAt, systemQty: qtyAt(balances, productId, placeId) });
  };
  const draft = useDraftLines(
    {
      content: document.content,
      // Edits through the draft pass here, so afterCounting gets the lines before and after with
      // the books of the place that is current at that moment. It reads document.now rather than
      // the place of the render, which may be older.
      edit: (change) =>
        document.edit((now) => {
          const { lines, key } = change(now);
          return { lines: afterCounting(now.lines, lines, booksAt(now.place?.id)), key };
        }),
    },
    newLine,
  );

  const goOn = () => document.change(() => ({ posted: null }));
  const isReady = hydrate === 'ready' && !isLoading;
  /** The next count begins on the first place, unless something was scanned for this one meanwhile. */
  const startAnew = () => (listed > 0 ? goOn() : document.clear());
  // A posted card gives way when the leading page begins; without one, begin does nothing and the
  // count goes on as it was.
  useLeadingPage(document, {
    isReady,
    places,
    words: ['count', `On ${place?.name}`, 'Counting'],
    begin: () => posted && startAnew(),
    // The current lines are read through document.now, so a product that was added since the
    // render gets no second line. A new one is marked isAsked, and lines still without a product
    // are dropped to make room for it.
    take: (productId) => {
      draft.ask(productId);
      if (!countHasProduct(document.now().lines, productId))
        draft.edit((all) => [...all.filter((line) => line.productId), { ...newLine(productId), isAsked: true }]);
    },
  });

  useScannedProduct({ ...document, isLoading }, (product, hasWaited) => {
    if (posted && !hasWaited) goOn();
    // A digit that is typed next must not go to the product before.
    Keyboard.dismiss();
    draft.edit((all) => beforeScan(all, product.id, Date.now()));
    draft.scan(product.id, looseUom(product).id);
  });

  // Each step can end the posting: an error in the lines, a lost place, a unit left open, an
  // emptied shelf that is not confirmed, or a refusal. The document is cleared after success and
  // not before, so a refused count keeps its lines and can be tried again.
  const post = async () => {
    const problem = firstCountError(lines, productsById);
    if (problem) return showErrorToast(problem);
    if (!place) return showErrorToast(lostPlaceText(kept?.name));
    const settled = await settleUnits(lines, unitDoubts(lines, productsById, rows));
    // Not as an edit: what was counted is held against the books of the moment in which it was typed.
    document.change(() => ({ lines: settled.lines }));
    if (!settled.isSure || !(await confirmEmptied(rows, productsById))) return;
    // The quantities come from the settled lines and the books from the lines as they were typed.
    // A changed unit thus changes what was counted, but not the moment it is compared with. A line
    // without books adds no entry.
    const count = {
      placeId: place.id,
      counted: countedMapFromLines(settled.lines, productsById),
      books: new Map(lines.flatMap(({ productId, books }) => (books ? [[productId, books]] : []))),
      countedBy: countedById,
      postedBy: actorUserId ?? actorName,
    };
    const result = await document.attempt((key) =>
      run((context, snapshot) => postCount(context, snapshot, { ...count, key })),
    );
    if (!result.ok) return showErrorToast(result.reason);
    const ref = formatShortOrderReference(result.id);
    // The place is handed over to the cleared document, so that goOn can continue there; startAnew
    // clears once more without it.
    document.clear({
      place: document.now().place,
      posted: { ...header, ref, at: nowIso(), countLines: result.countLines },
    });
  };

  return {
    isLoading,
    lines: draft.lines,
    rows,
    header,
    places,
    place,
    /** Chosen before, and not to be counted on now. */
    lostPlace: isReady && kept && !place ? lostPlaceText(kept.name) : null,
    // Another place has other balances, so lines that already carry books get them anew for the
    // chosen id, with the present moment. Lines without books stay without. Keeping the old ones
    // would compare this shelf with the stock of another place.
    setPlaceId: (id: string) => {
      document.choose({ id, name: placeById(places, id)?.name });
      const books = booksAt(id);
      document.edit(({ lines }) => ({
        lines: lines.map((line) => (line.books ? { ...line, books: books(line.productId) } : line)),
      }));
    },
    people,
    countedById,
    setCounterId: (id: string) => document.edit(() => ({ counterId: id })),
    posted,
    isPosting: document.isSaving,
    /** Where another screen put the product, an untouched field must not pass for an empty shelf. */
    isEmpty: lines.every((line) => !line.productId || isUnused(line)),
    addLine: draft.add,
    removeLine: draft.remove,
    changeLine: draft.change,
    // The line's own key is left out of the search for repeats, so picking its present product
    // again gives no error and changes nothing.
    pickProduct(line: CountLine, productId: string) {
      if (countHasProduct(lines, productId, line.key)) return showErrorToast(REPEATED_PRODUCT_REASON);
      if (line.productId !== productId) draft.change(applyCountProduct(line, productsById.get(productId)));
    },
    post: () => document.once(post),
    discard: listed > 0 && (() => document.discard('count', listed, { goesOn: true })),
    startAnew,
    /** At the place that was counted, where that isn't the first one. */
    goOn: place && place !== places[0] ? goOn : null,
  };
}

const lostPlaceText = (name?: string) =>
  name ? `${name} can’t be counted on now. Connect, or choose the place that you counted.` : NO_PLACE_REASON;

/** A line starts at 0, so one that was forgotten looks like an empty shelf. */
async function confirmEmptied(rows: readonly CountPrintRow[], products: ProductsById): Promise<boolean> {
  // Only a count of 0 against stock above 0 is asked about. With 12 in the books the product is
  // named; with 0 or -3 it is not, as there is no stock to lose.
  const emptied = rows.filter((row) => row.countedQty === 0 && row.systemQty > 0);
  if (emptied.length === 0) return true;
  const names = emptied.slice(0, MOST_NAMED).map((row) => products.get(row.productId)?.name);
  const others = emptied.length - names.length;
  const which = [...names, ...(others > 0 ? [`${others} more`] : [])].join(', ');
  const message = `Nothing is counted of ${which}. Posting sets that stock to 0.`;
  return confirm('None on the shelf?', message, { confirmText: 'Post count', cancelText: 'Keep counting' });
}
