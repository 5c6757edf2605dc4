import { router } from 'expo-router';
import { View } from 'react-native';
import { PricingOverview } from '@/components/catalog/overview/PricingOverview';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showAlert } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { catalogPriceRoute, productPriceBookHref, workspaceTabHref } from '@/lib/catalog/product-routes';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { ProductTabSection } from '../../ProductTabSection';
import { Hint, layout } from '../../parts';
import { Columns, Fact } from '../tabs/layout';
import { openUnitsEditor } from '../tabs/UnitsTab';
import { overviewVersionOf, type Workspace } from '../workspace';
import { handleUseCatalogPrice } from './save-price';
import { OutletTaxBreakdown } from './TaxBreakdownDisplay';

export function PricesTab(workspace: Workspace) {
  const { product, context, outlet, sections } = workspace;
  const screenExists = useScreenExists();
  const priceBook = productPriceBookHref(product.id, workspaceTabHref(product.id, 'prices', context));
  return (
    <Columns>
      <ProductTabSection title="Prices">
        <PricingOverview
          context={context}
          productId={product.id}
          version={overviewVersionOf(workspace)}
          onOpenUnits={sections.canEditPrice ? () => openUnitsEditor(workspace) : undefined}
          onOpenPriceUpdate={
            sections.showPriceBookLink && screenExists(priceBook) ? () => router.push(priceBook) : undefined
          }
        />
      </ProductTabSection>
      {outlet ? (
        <View style={layout.stack}>
          {sections.showEditCatalogPrice && outlet.isOutletScope ? <CatalogPriceSection {...workspace} /> : null}
          <DiscountSection {...workspace} />
          <ProductTabSection title="Tax">
            <OutletTaxBreakdown priceCents={product.price_cents} taxExempt={product.tax_exempt === 1} />
          </ProductTabSection>
        </View>
      ) : null}
    </Columns>
  );
}

function openCatalogPrice({ product, context }: Workspace): void {
  const merchantId = context.merchantId ?? product.merchant_id;
  const route = catalogPriceRoute({ merchantId, productId: product.id, catalogId: product.catalog_id });
  if (route) router.push(route);
  else showAlert('Catalog unavailable', 'This outlet is not linked to a merchant catalog yet.');
}

function CatalogPriceSection(workspace: Workspace) {
  const [isBusy, run] = useOneAtATime();
  const hasOwnPrice = workspace.outlet?.hasOwnPrice;
  return (
    <ProductTabSection
      title="This outlet"
      hint={hasOwnPrice ? 'It has a price of its own.' : 'It follows the catalog price.'}
    >
      <View style={layout.wrap}>
        {hasOwnPrice ? (
          <Button
            title="Use catalog price"
            variant="secondary"
            loading={isBusy}
            onPress={() => run(() => handleUseCatalogPrice(workspace))}
          />
        ) : null}
        <Button title="Edit catalog price" variant="secondary" onPress={() => openCatalogPrice(workspace)} />
      </View>
    </ProductTabSection>
  );
}

function DiscountSection({ product, outlet, sections, openSheet }: Workspace) {
  const { money } = useOutletMoney();
  const timeZone = useStoreTimezone(outlet?.storeId);
  const { discount_price_cents: cents, discount_percentage: percentage } = product;
  const day = (time?: string | null) => time && formatStoreDate(time, timeZone);
  const edit = {
    label: cents ? 'Edit discount' : 'Add discount',
    variant: 'soft',
    onPress: () => openSheet('price'),
  } as const;
  return (
    <ProductTabSection title="General Discount" cta={sections.canEditPrice ? edit : undefined}>
      {cents ? (
        <>
          <Fact label="Discount price" value={percentage ? `${money(cents)} (${percentage}% off)` : money(cents)} />
          <Fact label="From" value={day(product.discount_start_date)} />
          <Fact label="Until" value={day(product.discount_end_date)} />
        </>
      ) : (
        <Hint>No discount is set.</Hint>
      )}
    </ProductTabSection>
  );
}
