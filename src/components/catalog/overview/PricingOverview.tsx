import { View } from 'react-native';
import { Button, Card } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { ProductContext } from '@/lib/catalog/product-context';
import { buildPriceSources, buildPricingOverviewGroups, catalogPriceOf } from '@/lib/catalog/workspace/price-sources';
import type { OverviewVersion } from '@/services/catalog/workspace/overview-cache';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';
import { OverviewWait } from './OverviewWait';
import { useProductOverview } from './use-product-overview';

interface PricingOverviewProps {
  context: ProductContext;
  productId: string;
  version: OverviewVersion;
  refreshKey?: unknown;
  onOpenUnits?(): void;
  onOpenPriceUpdate?(): void;
}

/** Every price of every sold unit, with the one in force marked. */
export function PricingOverview({ context, productId, version, refreshKey, ...links }: PricingOverviewProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const overview = useProductOverview(context, productId, version, refreshKey);
  const { model } = overview;
  if (!model) return <OverviewWait {...overview} />;

  const sources = buildPriceSources(model, { storeId: context.kind === 'store' ? context.storeId : null });
  const catalogPrices = new Map(model.units.map((unit) => [unit.uom_id, catalogPriceOf(model, unit)]));
  const groups = buildPricingOverviewGroups(sources, { catalogPrices });
  return (
    <View style={layout.stack}>
      {groups.length === 0 ? <Body>No sellable units have a price yet.</Body> : null}
      {groups.map(({ uomId, unitLabel, lines }) => (
        <Card key={uomId} style={layout.tight}>
          <Strong>{unitLabel}</Strong>
          {lines.map(({ label, detail, priceCents, current }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two channels may have the same quantity price
            <View key={at} style={layout.row}>
              <View style={layout.fill}>
                <Body weight={current ? 'semiBold' : 'regular'}>{current ? `${label} (in force)` : label}</Body>
                {detail ? <Hint>{detail}</Hint> : null}
              </View>
              <Body
                weight={current ? 'semiBold' : 'regular'}
                style={[layout.figure, !current && { color: colors.neutral }]}
              >
                {money(priceCents)}
              </Body>
            </View>
          ))}
        </Card>
      ))}
      <Hint>
        This is a read-only view. A timed discount wins over an outlet price, which wins over the catalog price.
        Quantity prices and price book rates apply only at their own quantities and partners.
      </Hint>
      <View style={layout.wrap}>
        {links.onOpenUnits ? (
          <Button title="Units editor" variant="outline" size="sm" onPress={links.onOpenUnits} />
        ) : null}
        {links.onOpenPriceUpdate ? (
          <Button title="Price update" variant="outline" size="sm" onPress={links.onOpenPriceUpdate} />
        ) : null}
      </View>
    </View>
  );
}
