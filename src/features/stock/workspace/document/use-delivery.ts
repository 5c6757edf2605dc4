import { useAttempt } from '@/components/data/use-attempt';
import type { DeliveryLine } from '@/lib/stock/receive';
import {
  afterPosted,
  emptyDraftLine,
  type FlatLine,
  isFilled,
  type PostedBefore,
  type StockloomProduct,
} from '@/lib/stock/workspace';
import { type ReceiveInput, writeKeptDocuments } from '@/services/stock/workspace';
import { useStockloom } from '../StockloomProvider';
import { useDraftLines } from './hooks';
import { keyOfDocument, type Places, useKeptDocument } from './use-kept-document';

interface Delivery<Header> {
  header: Header;
  lines: readonly DeliveryLine[];
  /** Where the lines go if nobody chose a place, whatever is looked at later. */
  typedFor?: string;
  key: string | null;
  /** What was asked for first under the key. */
  firstSent?: readonly FlatLine[];
  posted?: PostedBefore | null;
}

interface Options<Header> {
  kind: string;
  header: Header;
  /** Where the goods go while nobody has chosen or typed. */
  usualPlaceId: string;
  /** Where a line has one pack: the product with those that it may have. */
  inPacks?: (product: StockloomProduct) => StockloomProduct;
}

/** A delivery while it is typed, and its posting. */
export function useDelivery<Header extends { placeId: string }>(options: Options<Header>) {
  const { kind, header, usualPlaceId, inPacks } = options;
  const { productsById, saveReceive } = useStockloom();
  const document = useKeptDocument<Delivery<Header>>(kind, () => ({ header, lines: [emptyDraftLine()], key: null }));
  const { content, isLoading, isSaving, once } = document;
  const attempt = useAttempt(keyOfDocument(document));
  const filled = content.lines.filter(isFilled).length;
  const placeOf = ({ header, lines, typedFor }: Delivery<Header>) =>
    header.placeId || (lines.some((line) => line.productId) && typedFor) || usualPlaceId;
  const draft = useDraftLines(
    { content, edit: (change) => document.edit((now) => ({ ...change(now), typedFor: placeOf(now) })) },
    emptyDraftLine,
  );

  /** Gives its id, or null where it isn't posted. Where an earlier save was, the document tells of that by itself. */
  const post = async (delivery: ReceiveInput, tell: (reason: string) => void): Promise<string | null> => {
    const { lines } = delivery;
    const result = await attempt(async (idempotencyKey) => {
      await writeKeptDocuments();
      return saveReceive({ ...delivery, idempotencyKey, firstSent: document.now().firstSent });
    });
    if (result.ok) {
      document.clear();
      return result.id;
    }
    if (result.posted) {
      const after = afterPosted(lines, result.posted, productsById, inPacks);
      const costOf = ({ productId, uomId }: DeliveryLine) =>
        lines.find((line) => line.productId === productId && line.uomId === uomId)?.unitCostGhs?.toFixed(2);
      document.change(() => ({ ...after, lines: after.lines.map((line) => ({ ...line, cost: costOf(line) })) }));
      return null;
    }
    if (result.stage) document.change(({ firstSent = lines }) => ({ firstSent }));
    tell(result.reason);
    return null;
  };

  return {
    isLoading,
    isSaving,
    once,
    now: document.now,
    change: document.change,
    header: { ...content.header, placeId: placeOf(content) },
    changeHeader: (change: Partial<Header>) => document.edit((now) => ({ header: { ...now.header, ...change } })),
    draft,
    isEmpty: filled === 0,
    posted: content.posted,
    dismissPosted: () => document.edit(() => ({ posted: null })),
    post,
    discard: filled > 0 && (() => document.discard('delivery', filled)),
    giveWay: (places: Places, begin: () => void) => document.giveWay('delivery', filled, places, begin),
  };
}
