import type { OutletConfiguration, OutletForm } from './outlet-form';

type OutletList = 'payments' | 'warehouseIds' | 'supplierIds';

interface Part {
  form?: readonly (keyof OutletForm)[];
  lists?: readonly OutletList[];
}

/** What each tab of the outlet's short setup edits. Each is saved by itself. */
const OUTLET_SETUP_PARTS = {
  general: {
    form: [
      'phone',
      'email',
      'address',
      'storeTypeScope',
      'openMarketId',
      'fulfillFromWarehouse',
      'fulfillmentWarehouseId',
    ],
  },
  payments: { form: ['payoutNetwork', 'payoutAccountNumber', 'payoutAccountName'], lists: ['payments'] },
  shipping: {
    form: [
      'deliveryMode',
      'deliveryFlatFee',
      'freeDeliveryThreshold',
      'maxDiscountPercent',
      'blockPartnerMinimumOrder',
    ],
  },
  storefront: { form: ['logoUrl', 'bannerUrl', 'placeholderUrl'] },
  suppliers: { lists: ['supplierIds'] },
  warehouses: { lists: ['warehouseIds'] },
} satisfies Record<string, Part>;

export type OutletSetupTab = keyof typeof OUTLET_SETUP_PARTS;
export const OUTLET_SETUP_TABS = Object.keys(OUTLET_SETUP_PARTS) as OutletSetupTab[];

function changed<T extends object>(before: T, after: T, keys: readonly (keyof T)[]): Partial<T> {
  const changes: Partial<T> = {};
  for (const key of keys) if (JSON.stringify(before[key]) !== JSON.stringify(after[key])) changes[key] = after[key];
  return changes;
}

/** Puts what was edited in these tabs, and nothing else, onto an outlet. */
export function withEditsOf(
  tabs: readonly OutletSetupTab[],
  onto: OutletConfiguration,
  { saved, edited }: { saved: OutletConfiguration; edited: OutletConfiguration },
): OutletConfiguration {
  const parts: Part[] = tabs.map((tab) => OUTLET_SETUP_PARTS[tab]);
  return {
    ...onto,
    form: {
      ...onto.form,
      ...changed(
        saved.form,
        edited.form,
        parts.flatMap(({ form = [] }) => form),
      ),
    },
    ...changed(
      saved,
      edited,
      parts.flatMap(({ lists = [] }) => lists),
    ),
  };
}

export const isEdited = (
  tab: OutletSetupTab,
  outlet: { saved: OutletConfiguration; edited: OutletConfiguration },
): boolean => JSON.stringify(withEditsOf([tab], outlet.saved, outlet)) !== JSON.stringify(outlet.saved);
