/*
 * Draws the outlets of one product, each with a switch and a price field, on top of drafts that
 * belong to the screen. Every render builds the rows anew from the stored listings with pending
 * edits laid over them, so the pane has no state of its own: input leaves through `change` and
 * returns as props. One button saves the listings of all outlets together. Below it, a section
 * with its own save handles single units for those who manage the outlets.
 */
import { StyleSheet, View } from 'react-native';
import { CrmListDivider, CrmListSurface } from '@/components/crm';
import type { Edits } from '@/components/data/use-edits';
import { Button, TextField } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Toggle } from '@/components/kit/Toggle';
import { Hint, Label } from '@/components/kit/Words';
import { DetailCard } from '@/components/split';
import { merchantPriceText, priceOrDash } from '@/lib/catalog/merchant-products';
import { getCurrencySymbol } from '@/lib/money';
import type { CatalogProduct, MerchantCatalogPage } from '@/services/catalog/business-api-service';
import { draftOf, isPriceWrong, type ListingDraft, listingKey } from './drafts';
import { StoreProductSellOptionsSection, type UnitDraft } from './StoreProductSellOptionsSection';

interface ListingsPaneProps {
  merchantId: string;
  product: CatalogProduct;
  /**
   * Looked up by id for an outlet's name and currency, which the listings are not asked for here.
   */
  stores: MerchantCatalogPage['stores'];
  edits: Edits<ListingDraft>;
  unitEdits: Edits<UnitDraft>;
  /**
   * Speaks of the listing drafts only; unit drafts neither enable nor block the button here.
   */
  isChanged: boolean;
  /**
   * True only while this very product is being saved. It locks the switches and fields, so that
   * nothing typed in the meantime is lost when the drafts are dropped.
   */
  isSaving: boolean;
  /** Only who runs the organisation may say what single outlets do with a unit. */
  managesOutlets: boolean | null;
  /**
   * Takes no arguments, because the screen reads the same drafts from `edits` by itself.
   */
  onSave(): void;
  onUnitsSaved(): void;
}

/** Which outlets sell a product, and at what price of their own. */
export function ListingsPane({ merchantId, product, stores, edits, isChanged, isSaving, ...pane }: ListingsPaneProps) {
  const drafts = product.listings.map((listing) => {
    const { store_id } = listing;
    // Must be the key that the screen builds for this pair; otherwise its badge, its save and its
    // clean-up would miss what is typed here.
    const key = listingKey(product.id, store_id);
    // The row as it would look with nothing typed. It is the base that edits are laid over and
    // also the one they are recorded against, so `over` and `change` get the same value.
    const now = draftOf(listing, stores.find(({ id }) => id === store_id)?.currency_code);
    // What the outlet charges when it sets no price of its own. A listing without a catalog_price
    // falls back to the product's base price and no label. These defaults step in for undefined
    // only, so a null price_cents would stay null.
    const { price_cents: cents = product.base_price_cents, label = null } = listing.catalog_price ?? {};
    return {
      store_id,
      cents,
      label,
      ...edits.over(key, now),
      // Callers hand over just the field that changed, such as `{ is_active: false }`, without
      // having to repeat the price.
      change: (news: Partial<ListingDraft>) => edits.change(key, now, news),
    };
  });
  // One wrong price switches off the button for all outlets, because they are saved together. The
  // units section gets its outlets from the drafts and not from the stored listings, so an outlet
  // that was just turned on can be set up there before it is saved. Its version joins the outlets'
  // own prices, for example '450,500'; a null price joins as an empty piece, so setting or
  // clearing a price changes the text as well.
  return (
    <DetailCard>
      <View style={styles.column}>
        <View>
          <SectionHeading inCard>{product.name}</SectionHeading>
          <Hint>{`Catalog price ${merchantPriceText(product)}`}</Hint>
        </View>
        {drafts.length === 0 ? (
          <Hint>No outlet sells from this product’s catalog. Give an outlet the catalog under Outlet assets.</Hint>
        ) : (
          <CrmListSurface>
            {drafts.map((draft, at) => {
              // A listing whose outlet is not among the stores still gets a row, under the plain
              // name 'Outlet' and without a currency code, so its switch stays within reach.
              const outlet = stores.find(({ id }) => id === draft.store_id);
              const name = outlet?.name ?? 'Outlet';
              const sign = getCurrencySymbol(outlet?.currency_code);
              return (
                <View key={draft.store_id}>
                  {at > 0 ? <CrmListDivider /> : null}
                  <View style={styles.outlet}>
                    <View style={styles.line}>
                      <View style={styles.words}>
                        <Label>{name}</Label>
                        <Hint>{draft.is_active ? 'Sells this product' : 'Doesn’t sell it'}</Hint>
                      </View>
                      <Toggle
                        accessibilityLabel={`${name} sells this product`}
                        value={draft.is_active}
                        disabled={isSaving}
                        onChange={(is_active) => draft.change({ is_active })}
                      />
                    </View>
                    <TextField
                      accessibilityLabel={`Price at ${name}`}
                      placeholder={`${priceOrDash(draft.cents, outlet?.currency_code)}${draft.label ? ` / ${draft.label}` : ''}, as in the catalog`}
                      keyboardType="decimal-pad"
                      editable={!isSaving}
                      clearable
                      trailing={draft.price && draft.label ? <Hint>{`per ${draft.label}`}</Hint> : undefined}
                      currency={outlet?.currency_code}
                      value={draft.price}
                      error={
                        isPriceWrong(draft.price) ? `Type an amount above 0 in ${sign}, or leave it empty.` : undefined
                      }
                      onChangeText={(price) => draft.change({ price })}
                    />
                  </View>
                </View>
              );
            })}
          </CrmListSurface>
        )}
        {drafts.length > 0 ? (
          <Button
            title="Save listings"
            loading={isSaving}
            disabled={!isChanged || drafts.some(({ price }) => isPriceWrong(price))}
            onPress={pane.onSave}
          />
        ) : null}
        {pane.managesOutlets && drafts.length > 0 ? (
          <StoreProductSellOptionsSection
            businessId={merchantId}
            productId={product.id}
            version={product.listings.map(({ price_cents }) => price_cents).join()}
            edits={pane.unitEdits}
            currencyOf={(storeId) => stores.find(({ id }) => id === storeId)?.currency_code}
            onSaved={pane.onUnitsSaved}
            activeStoreIds={drafts.filter(({ is_active }) => is_active).map(({ store_id }) => store_id)}
          />
        ) : null}
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({
  column: { gap: 16 },
  outlet: { gap: 8, padding: 14 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0 },
});
