import { changesSince, laidOver } from '@/lib/values/changes';
import type { OutletConfiguration, OutletForm, OutletPaymentOption } from './outlet-form';

type OutletList = Exclude<keyof OutletConfiguration, 'storeId' | 'form' | 'unread'>;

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
      'town',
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

interface EditedOutlet {
  /** The copy that the edits began with. */
  saved: OutletConfiguration;
  edited: OutletConfiguration;
}

/** A number belongs to its network and its holder. They are kept or dropped together, with what was seen of them. */
export const payoutFieldsOf = (form: OutletForm) => ({
  payoutNetwork: form.payoutNetwork,
  payoutAccountName: form.payoutAccountName,
  payoutAccountNumber: form.payoutAccountNumber,
  payoutMasked: form.payoutMasked,
  payoutToken: form.payoutToken,
});

const CHOSEN = ['warehouseIds', 'supplierIds', 'priceBookIds', 'partnerBooks'] as const;

/** Puts what was edited, in one of the setup's tabs or anywhere, onto the outlet as it is now. */
export function withEdits(
  now: OutletConfiguration,
  { saved, edited }: EditedOutlet,
  tab?: OutletSetupTab,
): OutletConfiguration {
  const { form, lists = [] }: Part = tab ? OUTLET_SETUP_PARTS[tab] : {};
  const isEditedHere = (list: OutletList) => !tab || lists.includes(list);
  const listOf = (list: 'payments' | 'posPayments') =>
    isEditedHere(list) ? now[list].map((option) => switched(option, saved[list], edited[list])) : now[list];
  const optionOf = (one: 'ledgerCheque' | 'ledgerMomo') =>
    isEditedHere(one) ? switched(now[one], [saved[one]], [edited[one]]) : now[one];
  const edits = changesSince(saved.form, edited.form, tab && (form ?? []));
  const isPayoutEdited = Object.keys(edits).some((field) => field in payoutFieldsOf(now.form));
  return {
    ...laidOver(now, changesSince(saved, edited, CHOSEN.filter(isEditedHere))),
    form: { ...laidOver(now.form, edits), ...(isPayoutEdited && payoutFieldsOf(edited.form)) },
    payments: listOf('payments'),
    posPayments: listOf('posPayments'),
    ledgerCheque: optionOf('ledgerCheque'),
    ledgerMomo: optionOf('ledgerMomo'),
  };
}

function switched(
  now: OutletPaymentOption,
  before: readonly OutletPaymentOption[],
  after: readonly OutletPaymentOption[],
): OutletPaymentOption {
  const enabled = switches(before, after)[now.id];
  return enabled === undefined ? now : { ...now, enabled };
}

/** The ways to pay that somebody switched, by their id. */
export const switches = (
  before: readonly OutletPaymentOption[],
  after: readonly OutletPaymentOption[],
): Record<string, boolean> =>
  Object.fromEntries(
    after
      .filter(({ id, enabled }) => before.find((option) => option.id === id)?.enabled !== enabled)
      .map(({ id, enabled }) => [id, enabled]),
  );

export const isEdited = (tab: OutletSetupTab, outlet: EditedOutlet): boolean =>
  JSON.stringify(withEdits(outlet.saved, outlet, tab)) !== JSON.stringify(outlet.saved);
