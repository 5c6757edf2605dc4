import { router } from 'expo-router';
import { View } from 'react-native';
import { PricingOverview } from '@/components/catalog/overview/PricingOverview';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showAlert } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { catalogPriceRoute, productPriceBookHref, workspaceTabHref } from '@/lib/catalog/product-routes';
import { NO_DISCOUNT, openPriceForm } from '@/lib/catalog/workspace/price-form';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { ProductTabSection } from '../../ProductTabSection';
import { Hint, layout } from '../../parts';
import { noDiscountNote, priceNow } from '../page-figures';
import { Columns, Fact } from '../tabs/layout';
import { openUnitsEditor } from '../tabs/UnitsTab';
import { overviewVersionOf, type Workspace } from '../workspace';
import { handleUpdatePrice, handleUseCatalogPrice } from './save-price';
import { OutletTaxBreakdown } from './TaxBreakdownDisplay';

export function PricesTab(workspace: Workspace) {
  const { product, context, outlet, sections } = workspace;
  const now = priceNow(workspace);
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
          {now ? (
            <ProductTabSection title="Tax" hint={`In the price of one ${now.unitLabel}`}>
              <OutletTaxBreakdown priceCents={now.cents} taxExempt={product.tax_exempt === 1} />
            </ProductTabSection>
          ) : null}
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
  const { currencyCode: currency } = useOutletMoney();
  const [isBusy, run] = useOneAtATime();
  const hasOwnPrice = Boolean(workspace.outlet?.ownPrice);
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
            onPress={() => run(() => handleUseCatalogPrice({ ...workspace, currency }))}
          />
        ) : null}
        <Button title="Edit catalog price" variant="secondary" onPress={() => openCatalogPrice(workspace)} />
      </View>
    </ProductTabSection>
  );
}

function DiscountSection(workspace: Workspace) {
  const { product, outlet, sections, openSheet } = workspace;
  const { money, currencyCode } = useOutletMoney();
  const [isEnding, run] = useOneAtATime();
  const timeZone = useStoreTimezone(outlet?.storeId);
  const { discount_price_cents: cents, discount_percentage: percentage } = product;
  const day = (time?: string | null) => time && formatStoreDate(time, timeZone);
  const nobodyGetsIt = noDiscountNote(workspace);
  const endDiscount = async () => {
    const opened = openPriceForm(product, timeZone, currencyCode);
    await handleUpdatePrice({ ...workspace, currency: currencyCode }, { ...opened, ...NO_DISCOUNT }, timeZone, opened);
  };
  const edit = { label: cents ? 'Edit discount' : 'Add discount', onPress: () => openSheet('price') };
  const end = cents ? { label: 'End discount', disabled: isEnding, onPress: () => run(endDiscount) } : null;
  const action = nobodyGetsIt ? end : edit;
  return (
    <ProductTabSection
      title="General Discount"
      hint={nobodyGetsIt ?? undefined}
      cta={sections.canEditPrice && action ? { ...action, variant: 'soft' } : undefined}
    >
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
