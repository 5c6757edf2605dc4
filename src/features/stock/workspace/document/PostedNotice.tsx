import { Text } from '@/components/base/Text';
import { useStoreTimezone } from '@/components/dates';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { Banner } from '@/components/kit';
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import {
  compareWithPosted,
  type FlatLine,
  goodsText,
  lineCountLabel,
  type PostedGoods,
  type ProductsById,
  placeById,
} from '@/lib/stock/workspace';
import { useStockloom } from '../StockloomProvider';
import { useStockloomStyles } from '../styles';

/** What an earlier save had posted, when only its answer got lost. */
export interface PostedBefore extends PostedGoods {
  /** Posted, and no longer typed since: base units by product. */
  less: ReturnType<typeof compareWithPosted>['less'];
}

/** What is left to post of the typed goods, and what is to be told of the others. */
export function splitFromPosted(typed: readonly FlatLine[], posted: PostedGoods, products: ProductsById) {
  const { more, less } = compareWithPosted(typed, posted.lines, products);
  const before: PostedBefore = { ...posted, less };
  return { more, before };
}

interface Props {
  posted: PostedBefore;
  /** "Received" */
  verb: string;
  onDismiss(): void;
}

export function PostedNotice({ posted: { at, placeId, lines, less }, verb, onDismiss }: Props) {
  const shared = useStockloomStyles();
  const { storeId, locations, productsById } = useStockloom();
  const timezone = useStoreTimezone(storeId);
  const today = formatCalendarYmd(useBusinessToday(timezone));
  const time = at ? ` at ${formatStoreDateTime(at, timezone).replace(`${today}, `, '')}` : '';
  const place = placeById(locations, placeId)?.name;
  const { more: goods } = compareWithPosted(lines, [], productsById);
  return (
    <Banner tone="warning" title={`${verb}${time}: ${lineCountLabel(lines.length)}`} onDismiss={onDismiss}>
      <Text style={shared.meta}>
        {`Your earlier save went through as it was then: ${goodsText(goods, productsById)}${place ? `, into ${place}` : ''}. Only what you added since is left below.`}
      </Text>
      {less.length > 0 ? (
        <Text style={shared.label}>
          {`More was posted than you typed last: ${goodsText(less, productsById)}. Count these to correct the stock.`}
        </Text>
      ) : null}
    </Banner>
  );
}
