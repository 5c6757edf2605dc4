import { useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Button, Sheet, TextField } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { useOneAtATime } from '@/components/stock/use-one-at-a-time';
import { messageOr } from '@/lib/values/error-message';
import {
  deleteNameMatches,
  deleteProductPermanently,
  getProductDeleteImpact,
} from '@/services/catalog/product-service/retire';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../../parts';
import { logFailure, type Workspace } from '../workspace';
import { SheetButtons } from './SheetButtons';

const NO_IMPACT = { salesCount: 0, stockQuantity: 0, openOrdersCount: 0 };

/** Three steps: what hangs on the product, its name typed back, and a last warning. */
export function DeleteSheet({ product, outlet, openSheet, onDeleted }: Workspace & { onDeleted(): void }) {
  const { role, grantCache } = usePermission();
  const [step, setStep] = useState<'impact' | 'name' | 'last'>('impact');
  const [typed, setTyped] = useState('');
  const [isBusy, run] = useOneAtATime();
  const { id: productId, name } = product;
  const close = () => isBusy || openSheet(null);

  const handleConfirmDelete = () =>
    run(async () => {
      const storeId = outlet ? outlet.storeId : null;
      try {
        await deleteProductPermanently({ productId, storeId, role, grantCache });
        openSheet(null);
        showAlert('Product deleted', `${name} was removed from every till. Past sales keep its name.`, [
          { text: 'OK', onPress: onDeleted },
        ]);
      } catch (error) {
        logFailure('delete failed', error);
        showAlert('Error', messageOr(error, 'Unable to delete this product right now.'));
      }
    });

  const title = { impact: `Delete ${name}?`, name: 'Type the product name', last: 'Delete for good' }[step];
  return (
    <Sheet visible scroll title={title} onClose={close}>
      {step === 'impact' ? (
        <Impact
          productId={productId}
          onCancel={close}
          onContinue={() => setStep('name')}
          onDeactivate={product.is_active === 1 ? () => openSheet('status') : undefined}
        />
      ) : null}
      {step === 'name' ? (
        <View style={layout.tight}>
          <Hint>Type this name to confirm:</Hint>
          <Strong>{name}</Strong>
          <TextField
            accessibilityLabel="Product name"
            placeholder="Product name"
            autoCapitalize="none"
            autoCorrect={false}
            value={typed}
            onChangeText={setTyped}
          />
          <SheetButtons
            confirm="Next"
            disabled={!deleteNameMatches(name, typed)}
            onCancel={close}
            onConfirm={() => setStep('last')}
          />
        </View>
      ) : null}
      {step === 'last' ? (
        <View>
          <Body>{`${name} disappears from every till after they sync. This cannot be undone here.`}</Body>
          <SheetButtons
            confirm="Delete product"
            accessibilityLabel="Delete product permanently"
            variant="danger"
            busy={isBusy}
            onCancel={close}
            onConfirm={handleConfirmDelete}
          />
        </View>
      ) : null}
    </Sheet>
  );
}

function Impact(props: { productId: string; onCancel(): void; onContinue(): void; onDeactivate?(): void }) {
  const { productId, onCancel, onContinue, onDeactivate } = props;
  const colors = useThemeColor();
  const read = useLocalData(`delete-impact:${productId}`, [], () => getProductDeleteImpact(productId));
  const impact = read.status === 'failed' ? NO_IMPACT : read.data;
  return (
    <View style={layout.tight}>
      <Body>
        Deleting removes this product from every till and the marketplace for good. Past sales, receipts and reports
        keep its name.
      </Body>
      {impact ? (
        <View>
          <Strong>{`Sales with this product: ${impact.salesCount}`}</Strong>
          <Strong>{`Stock on hand: ${impact.stockQuantity}`}</Strong>
          <Strong>{`Open orders with this product: ${impact.openOrdersCount}`}</Strong>
        </View>
      ) : (
        <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
      )}
      <Hint>To stop selling it but keep it for later, deactivate it instead.</Hint>
      <SheetButtons confirm={onDeactivate && 'Deactivate'} onCancel={onCancel} onConfirm={() => onDeactivate?.()} />
      <Button variant="ghost" accessibilityLabel="Continue to delete" disabled={!impact} onPress={onContinue}>
        <Strong style={{ color: colors.danger }}>Continue to delete</Strong>
      </Button>
    </View>
  );
}
