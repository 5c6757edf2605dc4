import { useEffect, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { useRouteText } from '@/components/stock/use-route-text';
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
import { placeById, type QtyByUom } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { countRefusal, loadCountPeople, postCount } from '@/services/stock/count';
import { useStockloom } from '../workspace';
import type { PostedCount } from './CountPostedCard';

const newLine = (productId = ''): CountLine => ({ ...emptyCountLine(nextCountLineKey()), productId });

export type CountDraft = ReturnType<typeof useCountDraft>;

/** A count in progress, up to its posting. */
export function useCountDraft() {
  const { storeId, actorUserId, actorName, locations, productsById, balances, run } = useStockloom();
  const { can } = usePermission();
  const [askedProductId, askedPlaceId] = [useRouteText('productId'), useRouteText('placeId')];
  const [lines, setLines] = useState(() => [newLine(askedProductId)]);
  const [placeId, setPlaceId] = useState(askedPlaceId);
  const [counterId, setCounterId] = useState<string | null>(null);
  const [posted, setPosted] = useState<PostedCount | null>(null);
  const [isPosting, alone] = useOneAtATime();
  const { data: people = [] } = useLocalData(
    storeId ? `count-people:${storeId}` : null,
    ['store_members', 'users'],
    () => loadCountPeople(storeId),
  );

  // The screen may be open already when another leads here with a product.
  useEffect(() => {
    if (!askedProductId) return;
    setLines((now) =>
      countHasProduct(now, askedProductId) ? now : [...now.filter((line) => line.productId), newLine(askedProductId)],
    );
  }, [askedProductId]);

  const places = locations.filter((candidate) => !countRefusal(can, candidate));
  const place = placeById(places, placeId) ?? places[0];
  const countedById = counterId ?? actorUserId ?? '';
  const rows = buildCountPrintRows(lines, productsById, balances, place?.id ?? '');
  const header = {
    placeName: place?.name ?? '',
    countedBy: people.find(({ id }) => id === countedById)?.name ?? actorName,
    postedBy: actorName,
  };
  const edit = (key: string, change: (line: CountLine) => CountLine) =>
    setLines((now) => now.map((line) => (line.key === key ? change(line) : line)));

  const post = async () => {
    const problem = firstCountError(lines, productsById);
    if (problem) return showErrorToast(problem);
    if (!(await confirmEmptied(rows))) return;
    const draft = {
      placeId: place?.id ?? '',
      counted: countedMapFromLines(lines, productsById),
      countedBy: countedById,
      postedBy: actorUserId ?? actorName,
    };
    const result = await run((context, snapshot) => postCount(context, snapshot, draft));
    if (!result.ok) return showErrorToast(result.reason);
    setPosted({ ...header, ref: formatShortOrderReference(result.id), at: new Date(), countLines: result.countLines });
    setLines([newLine()]);
  };

  return {
    lines,
    rows,
    header,
    places,
    place,
    setPlaceId,
    people,
    countedById,
    setCounterId,
    posted,
    isPosting,
    addLine: () => setLines((now) => [...now, newLine()]),
    removeLine: (key: string) => setLines((now) => now.filter((line) => line.key !== key)),
    setQuantities: (key: string, qtyByUom: QtyByUom) => edit(key, (line) => ({ ...line, qtyByUom })),
    pickProduct(key: string, productId: string) {
      if (countHasProduct(lines, productId, key)) return showErrorToast(REPEATED_PRODUCT_REASON);
      edit(key, (line) =>
        line.productId === productId ? line : applyCountProduct(line, productsById.get(productId), 0),
      );
    },
    post: () => alone(() => post().catch((error) => showErrorToast(messageOr(error, 'Could not post the count.')))),
    async discard() {
      const question = `What was counted on ${counted(rows.length, 'line')} will be lost.`;
      const options = { confirmText: 'Discard', destructive: true };
      if (rows.length === 0 || (await confirm('Discard this count?', question, options))) setLines([newLine()]);
    },
    startAnew: () => setPosted(null),
  };
}

/** A line starts at 0, so one that was forgotten looks like an empty shelf. */
async function confirmEmptied(rows: readonly CountPrintRow[]): Promise<boolean> {
  const emptied = rows.filter((row) => row.countedQty === 0 && row.systemQty > 0).length;
  if (emptied === 0) return true;
  const message = `Nothing is counted for ${counted(emptied, 'product')} in stock. Posting sets that stock to 0.`;
  return confirm('None on the shelf?', message, { confirmText: 'Post count', cancelText: 'Keep counting' });
}
