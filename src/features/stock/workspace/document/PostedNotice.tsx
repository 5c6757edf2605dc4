/*
 * Tells a person that an earlier save of this document was posted, with its time, goods and place.
 * The ids in `posted` are looked up in the stock that the provider holds, and a second text
 * appears when `less` has lines.
 */
import { Text } from '@/components/base/Text';
import { Banner } from '@/components/kit';
import { compareWithPosted, goodsText, lineCountLabel, type PostedBefore, placeById } from '@/lib/stock/workspace';
import { useStockloom } from '../StockloomProvider';
import { useStockloomStyles } from '../styles';
import { useMomentText } from './use-moment-text';

interface Props {
  posted: PostedBefore;
  /** "Received" */
  verb: string;
  onDismiss(): void;
}

export function PostedNotice({ posted: { at, placeId, lines, less }, verb, onDismiss }: Props) {
  const shared = useStockloomStyles();
  const { locations, productsById } = useStockloom();
  const momentText = useMomentText();
  // Without a time, the title goes from the verb straight to the line count.
  const time = at ? ` at ${momentText(at)}` : '';
  // A place that isn't found leaves out the ", into …" part.
  const place = placeById(locations, placeId)?.name;
  // Nothing stands on the other side, so `more` supplies the goods to name.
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
