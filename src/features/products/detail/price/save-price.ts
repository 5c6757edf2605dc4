import { confirm, showAlert } from '@/components/overlays/alerts';
import { belowCostText } from '@/lib/catalog/following-costs';
import { outletPriceConfirmMessage } from '@/lib/catalog/product-permissions';
import {
  NO_DISCOUNT,
  openPriceForm,
  type PriceEntry,
  type PriceForm,
  paidCents,
  readPriceForm,
  setsDiscount,
} from '@/lib/catalog/workspace/price-form';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { formatCurrency } from '@/lib/money';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  clearOutletBasePrice,
  isOutletPriceScope,
  outletBaseUnitError,
  priceCentsForProductUpdate,
  requireOutletBaseUnit,
  setOutletBasePrice,
} from '@/services/catalog/outlet-price';
import { updateProduct } from '@/services/catalog/product-service/update';
import { createProductWorkspaceAdapter } from '@/services/catalog/workspace';
import { auditPriceChange } from '@/services/catalog/workspace/price-audit';
import { useAuthStore } from '@/stores/auth-store';
import { logFailure, type Workspace } from '../workspace';

type Pricing = Pick<Workspace, 'product' | 'outlet' | 'context' | 'permissions'> & { currency?: string };

/** Ends the save with what the person is told. */
class Stop extends Error {
  constructor(
    readonly title: string,
    message: string,
  ) {
    super(message);
  }
}

const READ_ONLY = ['Read-only access', 'Only store owners and managers can update product pricing.'] as const;

const outletName = () => useAuthStore.getState().selectedStore?.name?.trim();

const stopWith = (what: string, title: string, message: (error: unknown) => string) => (error: unknown) => {
  logFailure(what, error);
  throw new Stop(title, message(error));
};

/**
 * The Save of the price sheet. Tells the person how it went, and its caller whether all was saved. `opened` is the form
 * before anything was typed: a discount that a colleague has set since stays.
 */
export async function handleUpdatePrice(
  pricing: Pricing,
  form: PriceForm,
  timeZone: string,
  opened = openPriceForm(pricing.product, timeZone),
): Promise<boolean> {
  const { product, outlet, permissions } = pricing;
  try {
    if (!permissions.canUpdateProduct) throw new Stop(...READ_ONLY);
    const isOutletPrice = outlet?.isOutletScope ?? false;
    // Read at the press: nothing is drawn by it.
    const today = businessDateInTimezone(Date.now(), timeZone);
    const withDiscount = setsDiscount(form, opened, isOutletPrice, today);
    const read = readPriceForm(withDiscount ? form : { ...form, ...NO_DISCOUNT }, product, {
      timeZone,
      discountCapPercent: outlet?.discountCapPercent ?? null,
      currency: pricing.currency,
      sharedPriceCents: isOutletPrice ? outlet?.sharedPriceCents : null,
    });
    if ('refusal' in read) throw new Stop(read.refusal.title, read.refusal.message);
    if (!outlet) return await saveInCatalog(pricing, read.entry);
    return await saveAtOutlet(pricing, outlet.storeId, read.entry, withDiscount);
  } catch (error) {
    if (error instanceof Stop) showAlert(error.title, error.message);
    else {
      logFailure('handleUpdatePrice failed', error);
      showAlert('Error', 'Unable to finish the price update. The screen shows what was saved.');
    }
    return false;
  }
}

const pricesOf = ({ price_cents, cost_cents }: Pricing['product']) => ({
  priceCents: price_cents,
  costCents: cost_cents,
});

/** For who may see costs, a word more on a price that loses money. */
function saidOfLoss(
  { product, permissions, currency }: Pricing,
  cents: number,
  costCents: number | null,
  message: string,
): string {
  const money = (amount: number) => formatCurrency(amount, currency);
  const loss = permissions.canViewCosts ? belowCostText(product.name, cents, costCents, money) : null;
  return loss ? `${message} ${loss}` : message;
}

async function saveInCatalog(pricing: Pricing, { priceCents, costCents }: PriceEntry) {
  const { product, context, permissions } = pricing;
  if (!permissions.canUpdatePrices)
    throw new Stop('Read-only access', 'You do not have permission to change catalog prices.');
  const changes = changesSince(pricesOf(product), { priceCents, ...(permissions.canViewCosts && { costCents }) });
  await createProductWorkspaceAdapter(context)
    .saveProductFields(product.id, changes, product.version)
    .catch(
      stopWith('catalog price save failed', 'Error', (error) =>
        messageOr(error, 'Unable to update the catalog price right now.'),
      ),
    );
  const message = 'Outlets without their own price now use the new catalog price.';
  showAlert('Catalog price updated', saidOfLoss(pricing, priceCents, costCents, message));
  return true;
}

async function saveAtOutlet(pricing: Pricing, storeId: string, entry: PriceEntry, withDiscount: boolean) {
  const { product, currency } = pricing;
  const { priceCents, costCents, ...discount } = entry;
  const isOutletScope = await isOutletPriceScope(storeId);
  const setsOutletPrice = isOutletScope && priceCents !== product.price_cents;
  if (setsOutletPrice) {
    const question = outletPriceConfirmMessage(outletName());
    if (!(await confirm('Change price at this outlet?', question, { confirmText: 'Change price' }))) return false;
    await saveOutletPrice(storeId, product.id, priceCents);
  }
  // Saved again unchanged, they would undo a colleague's, or overwrite a cost that only the base unit has.
  const changes = changesSince(pricesOf(product), {
    priceCents: priceCentsForProductUpdate(isOutletScope, priceCents),
    costCents,
    ...(withDiscount && { discount }),
  });
  await updateProduct(product.id, changes).catch(
    stopWith('product fields save failed', setsOutletPrice ? 'Partly saved' : 'Error', () =>
      setsOutletPrice
        ? `The outlet price was saved for ${outletName() || 'this outlet'}, but cost and discount could not be saved. Review them and try again.`
        : 'Unable to save cost and discount right now.',
    ),
  );
  const storedDiscount = {
    discountPriceCents: product.discount_price_cents ?? null,
    discountPercentage: product.discount_percentage ?? null,
    discountStartDate: product.discount_start_date ?? null,
    discountEndDate: product.discount_end_date ?? null,
  };
  const saved = withDiscount ? entry : { ...entry, ...storedDiscount };
  await auditPriceChange(product, saved);
  const { later } = paidCents(saved, priceCents, currency);
  showAlert('Price Updated', saidOfLoss(pricing, later, costCents, 'Product pricing has been updated successfully.'));
  return true;
}

async function saveOutletPrice(storeId: string, productId: string, priceCents: number): Promise<void> {
  const what = 'outlet price save failed';
  await requireOutletBaseUnit(productId).catch(
    stopWith(what, 'Cannot set outlet price', (error) => messageOr(error, outletBaseUnitError())),
  );
  await setOutletBasePrice({ storeId, productId, priceCents }).catch(
    stopWith(what, 'Outlet price not saved', (error) =>
      messageOr(error, 'Unable to save the outlet price. Nothing was changed.'),
    ),
  );
}

export async function handleUseCatalogPrice({ product, outlet, permissions, currency }: Pricing): Promise<void> {
  if (!outlet?.ownPrice) return;
  if (!permissions.canUpdateProduct) return showAlert(...READ_ONLY);
  const { cents, catalogCents } = outlet.ownPrice;
  const [own, shared] = [cents, catalogCents].map((price) => formatCurrency(price, currency));
  const question = `${own} here, ${shared} in the catalog. ${outletName() || 'This outlet'} will follow the catalog price again. Other outlets are not affected.`;
  if (!(await confirm('Use catalog price?', question, { confirmText: 'Use catalog price' }))) return;
  await clearOutletBasePrice({ storeId: outlet.storeId, productId: product.id }).catch((error) => {
    logFailure('clear outlet price failed', error);
    showAlert('Error', 'Unable to switch to the catalog price right now.');
  });
}
