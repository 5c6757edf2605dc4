import { whatDisablingStops } from '@/lib/organisation/warehouse-stock';
import { triggerForegroundSync } from '@/services/local-write';
import {
  type MerchantAsset,
  type ProductAsset,
  removeAsset,
  removeLabelOf,
  retireProductAsset,
  toggleWarehouseAsset,
  type WarehouseAsset,
} from '@/services/organisation/assets';
import { applyRetiredCatalogProductLocally } from '@/services/sync/sync-apply/retired-products';

// What is asked before something is done to a row of the library.

export interface Question {
  title: string;
  message: string;
  label: string;
  isHarmless?: boolean;
  /** Has to be typed first. */
  code?: string;
  /** For a failure without words of its own. */
  failure: string;
  /** Gives the words for what was done. */
  run(): Promise<string>;
}

const WHAT_FOLLOWS = {
  product: 'No outlet sells it until you activate it again.',
  catalog: 'No outlet can be given this catalog any more.',
  warehouse: 'It leaves the library for good.',
  supplier: 'It leaves the library for good. Past deliveries keep its name.',
};

export function removeQuestion(merchantId: string, asset: MerchantAsset): Question {
  const label = removeLabelOf(asset);
  const isHarmless = label === 'Activate';
  return {
    title: `${label} ${asset.name}?`,
    message: isHarmless ? 'Outlets that list it can sell it again.' : WHAT_FOLLOWS[asset.type],
    label,
    isHarmless,
    failure: 'Delete failed.',
    run: () => removeAsset(merchantId, asset),
  };
}

export function toggleQuestion(merchantId: string, asset: WarehouseAsset): Question {
  const label = asset.isActive ? 'Disable' : 'Enable';
  return {
    title: `${label} ${asset.name}?`,
    message: asset.isActive ? whatDisablingStops(asset.record) : 'It can receive stock and be linked to outlets again.',
    label,
    isHarmless: !asset.isActive,
    failure: 'Could not update warehouse.',
    run: () => toggleWarehouseAsset(merchantId, asset),
  };
}

/** Letters and digits that nobody takes for another. */
const CODE_SIGNS = 'ACDEFHJKLMNPRTUVWXY34679';
const newCode = () =>
  Array.from({ length: 5 }, () => CODE_SIGNS[Math.floor(Math.random() * CODE_SIGNS.length)]).join('');

export const retireQuestion = (merchantId: string, asset: ProductAsset): Question => ({
  title: `Delete ${asset.name}?`,
  message: 'It leaves the catalog and every outlet, with its stock. This can’t be undone. Past sales keep it.',
  label: 'Delete',
  code: newCode(),
  failure: 'Could not delete product.',
  async run() {
    const done = await retireProductAsset(merchantId, asset);
    // The server has it: what this device couldn't do comes with the next sync.
    await applyRetiredCatalogProductLocally(asset.entityId, 'local-write').catch((error) =>
      console.warn('[AssetHub] Local retire apply failed', error),
    );
    triggerForegroundSync().catch((error) => console.warn('[AssetHub] Foreground sync after retire failed', error));
    return done;
  },
});
