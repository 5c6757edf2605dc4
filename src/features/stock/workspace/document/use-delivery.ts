import { useStoreTimezone } from '@/components/dates';
import { useNow } from '@/components/dates/use-now';
import { onServerClock } from '@/lib/api/server-clock';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import type { DeliveryLine } from '@/lib/stock/receive';
import { afterPosted, emptyDraftLine, type FlatLine, type StockloomProduct } from '@/lib/stock/workspace';
import type { ReceiveInput } from '@/services/stock/workspace';
import { useStockloom } from '../StockloomProvider';
import { askIfInStock } from './ask-if-in-stock';
import { useDraftLines } from './hooks';
import { type KeptContent, type KeptPlace, useKeptDocument } from './use-kept-document';

interface Delivery<Header> extends KeptContent<DeliveryLine> {
  header: Header;
  /** What was asked for first under the key. */
  firstSent?: readonly FlatLine[];
}

interface Options<Header> {
  kind: string;
  header: Header;
  page: KeptPlace | null | undefined;
  textOf(header: Header): string;
  /** Where a line has one pack: the product with those that it may have. */
  inPacks?: (product: StockloomProduct) => StockloomProduct;
}

/** When a delivery came: today, unless an earlier day was chosen. The books go by it, so a device's wrong clock must not. */
export function useReceivingDate(chosen: string) {
  const timezone = useStoreTimezone(useStockloom().storeId);
  const today = businessDateInTimezone(onServerClock(useNow(60_000)), timezone);
  // While it is typed, a date lies in the future for a moment, and then in the year 20. Only the save minds.
  const isEarlier = chosen >= '1000' && chosen < today;
  const problem = chosen > today ? 'The receiving date is after today. Choose the day on which the goods came.' : null;
  return { today, shown: chosen || today, date: isEarlier ? chosen : today, problem };
}

/** A delivery while it is typed, and its posting. */
export function useDelivery<Header extends object>({ kind, header, page, textOf, inPacks }: Options<Header>) {
  const { productsById, saveReceive } = useStockloom();
  const document = useKeptDocument<Delivery<Header>>({
    kind,
    begin: () => ({ header, lines: [emptyDraftLine()], key: null }),
    page,
    hasText: (content) => textOf(content.header) !== '',
  });
  const { content } = document;

  /** Gives its id, or null where it isn't posted. Where an earlier save was, the document tells of that by itself. */
  const post = async (delivery: ReceiveInput, tell: (reason: string) => void): Promise<string | null> => {
    const { lines } = delivery;
    const result = await document.attempt((idempotencyKey) =>
      saveReceive({
        ...delivery,
        idempotencyKey,
        firstSent: document.now().firstSent,
        askIfCounted: askIfInStock,
      }),
    );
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
    ...document,
    header: content.header,
    placeId: content.place?.id ?? '',
    changeHeader: (change: Partial<Header>) => document.edit((now) => ({ header: { ...now.header, ...change } })),
    draft: useDraftLines(document, emptyDraftLine),
    posted: content.posted,
    post,
    discard: !document.isEmpty && (() => document.discard('delivery')),
  };
}
