/*
 * Draws the card at the top of the product page: picture, headline price, running discounts and
 * the button that changes the price. The headline comes from headlineOf, which gives either a
 * price for one unit or a message that stands in its place. The unit in the headline also decides
 * where the button leads.
 */
import { StyleSheet, View } from 'react-native';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Button, Card, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { buildPriceSources } from '@/lib/catalog/workspace/price-sources';
import { Hint, layout, Strong } from '../parts';
import { headlineOf } from './page-figures';
import { openUnitsEditor } from './tabs/UnitsTab';
import type { Workspace } from './workspace';

/** What the person came for: the price, and the way to change it. */
export function ProductSummary(workspace: Workspace) {
  const { product, model, sections, openSheet } = workspace;
  const { money } = useOutletMoney();
  const headline = headlineOf(workspace);
  // Other price sources are left out, and each timed discount gets a badge with its own unit,
  // which needn't be the headline's.
  const discounts = buildPriceSources(model).filter(({ source }) => source === 'timed_discount');
  // The sheet has the base unit's price, which isn't the one that stands here.
  const pack = headline.kind === 'unit' && !headline.isBase ? headline.uomId : null;
  // A headline for a carton that isn't the base unit opens the units editor at that carton. A base
  // unit's headline opens the price sheet, and so does a headline of kind 'none', since pack is
  // null for both.
  const changePrice = () => (pack ? openUnitsEditor(workspace, pack) : openSheet('price'));
  return (
    <Card style={[layout.wrap, styles.card]}>
      <View style={[layout.row, styles.figures]}>
        <ProductListThumb
          name={product.name}
          seed={product.id}
          size={72}
          borderRadius={12}
          imageUrl={product.image_url}
          thumbnailUrl={product.image_thumbnail_url}
          localPath={product.image_path}
        />
        <View style={[layout.fill, styles.lines]}>
          {headline.kind === 'none' ? (
            <Strong variant="lg">{headline.message}</Strong>
          ) : (
            <>
              <Strong variant="xl" style={layout.figure}>
                {money(headline.priceCents)}
                <Hint>{` / ${headline.unitLabel}`}</Hint>
              </Strong>
              {sections.showCost && headline.costCents !== null ? (
                <Hint>{`Cost ${money(headline.costCents)}${headline.marginPct === null ? '' : ` · Margin ${headline.marginPct.toFixed(1)}%`}`}</Hint>
              ) : null}
              {headline.baseNote ? <Hint>{headline.baseNote}</Hint> : null}
            </>
          )}
          {discounts.map(({ uomId, unitLabel, priceCents }) => (
            <StatusBadge key={uomId} tone="success" label={`Now ${money(priceCents)} / ${unitLabel}`} />
          ))}
          {product.is_active === 1 ? null : <StatusBadge label="Inactive" tone="warning" />}
        </View>
      </View>
      {sections.canEditPrice ? <Button title="Change price" onPress={changePrice} style={styles.action} /> : null}
    </Card>
  );
}

/**
 * When figures and button share a line, spare width is split 100 to 1: of 202 spare points the
 * figures get 200 and the button 2. Alone on its line, the button takes all of it.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  // Beside the button on a wide window; on a phone the button has a line of its own.
  figures: { flexGrow: 100, flexShrink: 1, flexBasis: 260 },
  action: { flexGrow: 1 },
  lines: { gap: 4 },
});
