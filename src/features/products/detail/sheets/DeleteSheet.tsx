/*
 * Leads a person through deleting a product and calls the deletion service only from the last
 * step. The effects are fetched first and may contain a refusal, which takes away the way forward;
 * after that the name must be typed before the final button appears. Closing is blocked while the
 * deletion runs. The role and grants are passed on to the service, which decides whether the
 * person may delete.
 */
import { useState } from 'react';
import { ActivityIndicator, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import {
  deleteNameMatches,
  deleteProductPermanently,
  getProductDeleteImpact,
  type ProductDeleteImpact,
} from '@/services/catalog/product-service/retire';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../../parts';
import { quantityText } from '../page-figures';
import { logFailure, type Workspace } from '../workspace';
import { SheetButtons } from './SheetButtons';

/**
 * Stands in when the read of the effects ends without data, so the first step has figures to show
 * and doesn't stay on its spinner.
 */
const NO_IMPACT: ProductDeleteImpact = { salesCount: 0, stockQuantity: 0, openOrdersCount: 0 };

/** Three steps: what hangs on the product, its name typed back, and a last warning. */
export function DeleteSheet({ onDeleted, ...workspace }: Workspace & { onDeleted(): void }) {
  const { product, outlet, openSheet } = workspace;
  const { role, grantCache } = usePermission();
  // Moves forward only: no button leads to an earlier step, so turning back means closing the
  // sheet.
  const [step, setStep] = useState<'impact' | 'name' | 'last'>('impact');
  const [typed, setTyped] = useState('');
  const [isBusy, run] = useOneAtATime();
  const { id: productId, name } = product;
  // While the deletion is under way this does nothing, so the sheet stays until its outcome is
  // known.
  const close = () => isBusy || openSheet(null);

  // Goes through the one-at-a-time runner, so a second press can't start a second deletion. On
  // failure the sheet remains at the last step, where the person can try again.
  const handleConfirmDelete = () =>
    run(async () => {
      // Null stands for a product opened without an outlet.
      const storeId = outlet ? outlet.storeId : null;
      try {
        await deleteProductPermanently({ productId, storeId, role, grantCache });
        // The sheet closes before the message appears, and the parent hears of the deletion only
        // when OK is pressed. Until then the page behind it stays.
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
          workspace={workspace}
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

/**
 * Shows what the deletion would touch and offers deactivation as the milder way. That callback is
 * given only for an active product, so without it the button has no label. A refusal shows its
 * reason in a banner and removes the button to continue.
 */
function Impact(props: { workspace: Workspace; onCancel(): void; onContinue(): void; onDeactivate?(): void }) {
  const { workspace, onCancel, onContinue, onDeactivate } = props;
  const colors = useThemeColor();
  const { product, outlet } = workspace;
  // The key contains the product's id, so the figures of one product aren't taken for another's.
  const read = useServerData<ProductDeleteImpact>(`delete-impact:${product.id}`, (_signal, later) =>
    getProductDeleteImpact(product.id, outlet?.storeId, later),
  );
  // Null means still loading: the spinner shows and the way on is disabled. Data wins whenever it
  // is there, even during another load; any other status without data falls back to zeros.
  const impact = read.data ?? (read.status === 'loading' ? null : NO_IMPACT);
  return (
    <View style={layout.tight}>
      <Body>
        Deleting removes this product from every till and the marketplace for good. Past sales, receipts and reports
        keep its name.
      </Body>
      {impact ? (
        <View>
          {impact.isOfThisDevice ? <Hint>At this outlet</Hint> : null}
          <Strong>{`Sales with this product: ${impact.salesCount}`}</Strong>
          <Strong>{`Stock on hand: ${quantityText(workspace, impact.stockQuantity)}`}</Strong>
          <Strong>{`Open orders with this product: ${impact.openOrdersCount}`}</Strong>
          {impact.sellers?.length ? <Strong>{`Outlets that sell it: ${impact.sellers.join(' · ')}`}</Strong> : null}
        </View>
      ) : (
        <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
      )}
      {impact?.refusal ? <Banner tone="warning">{impact.refusal}</Banner> : null}
      <Hint>To stop selling it but keep it for later, deactivate it instead.</Hint>
      <SheetButtons confirm={onDeactivate && 'Deactivate'} onCancel={onCancel} onConfirm={() => onDeactivate?.()} />
      {impact?.refusal ? null : (
        <Button variant="ghost" accessibilityLabel="Continue to delete" disabled={!impact} onPress={onContinue}>
          <Strong style={{ color: colors.danger }}>Continue to delete</Strong>
        </Button>
      )}
    </View>
  );
}
