import { useState } from 'react';
import { View } from 'react-native';
import { useProductWorkspacePermissions } from '@/components/catalog/use-product-permissions';
import { Banner, Button } from '@/components/kit';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { PlaceOf, useProductPlace } from '@/components/place';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { withinServerWait } from '@/lib/async/server-or-device';
import type { ProductContext } from '@/lib/catalog/product-context';
import { buildOverviewModel } from '@/lib/catalog/workspace/overview-model';
import { REASON } from '@/lib/catalog/workspace/switches';
import type { OverviewVersion } from '@/services/catalog/workspace/overview-cache';
import { changeUnitSwitch, type SwitchChange } from '@/services/catalog/workspace/unit-switches';
import { Hint, layout } from '../parts';
import { OverviewUnitRow } from './OverviewUnitRow';
import { OverviewWait } from './OverviewWait';
import { useProductOverview } from './use-product-overview';

interface ProductOverviewPanelProps {
  context: ProductContext;
  productId: string;
  version: OverviewVersion;
  compact?: boolean;
  onOpenProduct?(): void;
}

/** Each unit of one product: its prices, and where it is sold. */
export function ProductOverviewPanel({
  context,
  productId,
  version,
  compact,
  onOpenProduct,
}: ProductOverviewPanelProps) {
  const overview = useProductOverview(context, productId, version);
  const { model, rules } = overview;
  const { canUpdateProduct, canManageOutletUnits } = useProductWorkspacePermissions(context, model);
  const { isOnline } = useNetworkStatus();
  const [isBusy, setIsBusy] = useState(false);
  const place = useProductPlace(context, model?.listings, model?.product.currency_code);
  if (!model) return <OverviewWait {...overview} />;

  const { banner, packaging, units } = buildOverviewModel(model, {
    ...context,
    rules,
    online: isOnline,
    canEdit: context.kind === 'store' ? canManageOutletUnits : canUpdateProduct,
    canEditFractions: canUpdateProduct,
  });
  const flip = async (change: SwitchChange) => {
    setIsBusy(true);
    const { success, error } = await changeUnitSwitch(context, { model, rules }, change);
    if (success) showSuccessToast(success);
    if (error) showErrorToast(error);
    const reading = overview.refresh();
    // The next change of a rule is held against the rules of now.
    if (success) await withinServerWait(reading).catch(() => {});
    setIsBusy(false);
  };
  return (
    <PlaceOf place={place}>
      <View style={layout.stack}>
        {banner ? <Banner tone="warning">{banner}</Banner> : null}
        {packaging ? <Hint>{packaging}</Hint> : null}
        {units.length === 0 ? <Hint>This product has no units yet.</Hint> : null}
        {units.map((unit) => (
          <OverviewUnitRow
            key={unit.uomId}
            {...{ unit, compact, isBusy }}
            unsaidReason={overview.loading ? REASON.noRules : undefined}
            onFlip={(key, next) => void flip({ uomId: unit.uomId, key, next })}
          />
        ))}
        {onOpenProduct ? (
          <View style={layout.wrap}>
            <Button title="Open product" variant="outline" size="sm" fullWidth={compact} onPress={onOpenProduct} />
          </View>
        ) : null}
      </View>
    </PlaceOf>
  );
}
