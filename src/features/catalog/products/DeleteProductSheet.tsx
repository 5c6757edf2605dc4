/*
 * Asks for confirmation before a product is deleted, then deletes it. The impact read from the
 * server and the name typed into the field together decide whether the delete button can be
 * pressed. A press runs the deletion and hands over to onDeleted, or shows an alert and leaves the
 * sheet open for another try. The sheet is visible as long as it is mounted, so the parent takes
 * it away by no longer rendering it.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useServerData } from '@/components/data';
import { Banner, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import { showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { merchantStockText } from '@/lib/catalog/merchant-products';
import type { CatalogProduct, MerchantCatalogPage } from '@/services/catalog/business-api-service';
import { getProductDeleteImpact, type ProductDeleteImpact } from '@/services/catalog/product-service/retire';
import { deleteProduct } from './delete-product';

interface DeleteProductSheetProps {
  merchantId: string;
  product: CatalogProduct;
  stores: MerchantCatalogPage['stores'];
  onClose(): void;
  onDeleted(): void;
}

function reasonOf(error: unknown): string {
  if (!(error instanceof ApiError)) return 'Could not delete this product.';
  // A name mismatch gets its own wording, other API errors show their message, and an empty
  // message falls back to the general sentence.
  return error.payload?.code === 'CONFIRM_NAME_MISMATCH'
    ? 'Type the exact product name to confirm deletion.'
    : error.message || 'Could not delete this product.';
}

export function DeleteProductSheet({ merchantId, product, stores, onClose, onDeleted }: DeleteProductSheetProps) {
  const [typed, setTyped] = useState('');
  const [isDeleting, setIsDeleting] = useState(false);
  // Listings that are switched off do not count as selling, and an outlet missing from stores is
  // left out. With A active and B off, the label names only A.
  const sellerIds = product.listings.filter((listing) => listing.is_active).map(({ store_id }) => store_id);
  const sellers = stores.filter(({ id }) => sellerIds.includes(id)).map(({ name }) => name);
  // Without an outlet the server answers at any where this person may delete products.
  const asked = useServerData<ProductDeleteImpact>(`delete-impact:${product.id}`, (_signal, later) =>
    getProductDeleteImpact(product.id, undefined, later, { suppressPermissionDenied: true }),
  );
  // Undefined until an answer is there. Until then no refusal can block the button, so the typed
  // name alone decides.
  const impact = asked.data;
  // Spaces around the name are forgiven but case is not: " Tea " confirms Tea, while "tea" does
  // not.
  const isNamed = typed.trim() === product.name.trim();
  const remove = async () => {
    if (!isNamed || isDeleting) return;
    setIsDeleting(true);
    try {
      // The text goes along as typed, untrimmed, and the server's own mismatch answer is handled
      // in reasonOf.
      await deleteProduct(merchantId, product.id, typed);
      onDeleted();
    } catch (error) {
      showAlert('Could not delete', reasonOf(error));
    }
    // Reached after success and failure alike. After a failure it unlocks the field and the
    // button, with the typed name still in place.
    setIsDeleting(false);
  };
  return (
    <Sheet
      visible
      scroll
      title="Delete for good?"
      onClose={() => isDeleting || onClose()}
      footer={
        <SheetActions
          title="Delete product"
          variant="danger"
          loading={isDeleting}
          disabled={!isNamed || Boolean(impact?.refusal)}
          onPress={() => void remove()}
          onCancel={onClose}
        />
      }
    >
      <View style={styles.column}>
        <Hint>
          It leaves every catalog, outlet and warehouse, with its stock. Past sales, receipts and reports keep its name.
        </Hint>
        <View>
          <Label>{`Stock on hand: ${merchantStockText(product)}`}</Label>
          {sellers.length > 0 ? <Label>{`Outlets that sell it: ${sellers.join(' · ')}`}</Label> : null}
          {asked.status === 'loading' || (impact && !impact.isOfThisDevice) ? (
            <Label>{`Open orders with this product: ${impact?.openOrdersCount ?? '…'}`}</Label>
          ) : null}
        </View>
        {impact?.refusal ? <Banner tone="warning">{impact.refusal}</Banner> : null}
        <Label selectable>{product.name}</Label>
        <TextField
          label="Type the product’s name to confirm"
          autoCapitalize="none"
          autoCorrect={false}
          editable={!isDeleting}
          value={typed}
          onChangeText={setTyped}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ column: { gap: 12 } });
