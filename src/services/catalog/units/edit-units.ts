import { withLocalDb } from '@/db';
import type { ProductContext } from '@/lib/catalog/product-context';
import { mapDetailPermissions, type ProductWorkspacePermissions } from '@/lib/catalog/product-permissions';
import {
  normalizeTiersForCompare,
  type TierRecord,
  type TierSaveResult,
  tierRecordFromRow,
} from '@/lib/catalog/tier-save';
import {
  buildStackFromPayload,
  pickDefaultBuyUnit,
  type UomConfiguratorPayload,
  withOthersUnits,
} from '@/lib/catalog/unit-editing/payload';
import {
  cardsOf,
  payloadFromDraft,
  type StoredUnits,
  tiersFromDraft,
  type UnitCardDraft,
  type UnitsDraft,
} from '@/lib/catalog/unit-editing/units-draft';
import { flagsOf, STACK_CHANNEL_FLAGS, type StackEntry } from '@/lib/catalog/unit-stack';
import type { OutletListing } from '@/lib/catalog/workspace/data';
import { isOnline } from '@/lib/network';
import { filledText } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { getMerchantProduct } from '../business-api-service/product-units';
import { readProductRow } from '../product-service/product-row';
import { resolveCatalogUnitId } from './global-units';
import { getProductPriceTiers, saveOnServerOnly, saveProductPriceTiers } from './price-tiers';
import { readUnits, saveProductUomStack, stackPath } from './unit-stacks';

// What the unit editors read and write: at an outlet this device's tables, in a catalog the server's.

type Context = ProductContext | null | undefined;
type CatalogContext = Extract<ProductContext, { kind: 'catalog' }>;

export const isCatalogContext = (context: Context): context is CatalogContext => context?.kind === 'catalog';

export interface EditableUnits extends StoredUnits {
  /** What the server says of a catalog's product. At an outlet the person's rights decide. */
  permissions?: ProductWorkspacePermissions;
  /** Of a catalog's product. */
  listings?: readonly OutletListing[];
  currencyCode?: string | null;
}

export function loadEditableUnits(productId: string, context: Context): Promise<EditableUnits> {
  return isCatalogContext(context) ? loadFromCatalog(productId, context) : loadFromDevice(productId, context?.storeId);
}

async function loadFromDevice(productId: string, storeId: string | undefined): Promise<EditableUnits> {
  const product = await withLocalDb((db) => readProductRow(db, productId));
  if (!product || product.deleted_at) throw new Error('Product not found');
  const ownPrices = await withLocalDb((db) =>
    db.getAllAsync<{ uom_id: string; cents: number }>(
      `SELECT uom_id, sell_price_cents AS cents FROM store_product_sell_options
       WHERE store_id = ? AND product_id = ? AND deleted_at IS NULL AND sell_price_cents IS NOT NULL`,
      [storeId ?? null, productId],
    ),
  );
  return {
    productName: product.name ?? '',
    baseUomId: product.base_uom_id,
    priceCents: product.price_cents,
    costCents: product.cost_cents,
    stack: await readUnits([productId]),
    tiers: await getProductPriceTiers(productId),
    outletPrices: new Map(ownPrices.map(({ uom_id, cents }) => [uom_id, cents])),
  };
}

const ON_UNLESS_SAID = ['allow_buying', 'allow_selling', ...STACK_CHANNEL_FLAGS] as const;

async function loadFromCatalog(productId: string, { merchantId, catalogId }: CatalogContext): Promise<EditableUnits> {
  const { product, units, pricing, permissions, listings } = await getMerchantProduct(merchantId, productId, catalogId);
  const cents = (value: unknown) => (typeof value === 'number' ? value : null);
  return {
    productName: filledText(product.name) ?? '',
    baseUomId: filledText(product.base_uom_id),
    priceCents: cents(product.price_cents),
    costCents: cents(product.cost_cents),
    stack: units.map((unit) => ({
      ...unit,
      // An imported unit says little of itself. It is sold all the same, online too.
      ...flagsOf(ON_UNLESS_SAID, (flag) => Boolean(unit[flag] ?? true)),
      uom_id: String(unit.uom_id),
    })),
    tiers: pricing.tiers.filter((tier) => !tier.store_id && !tier.price_book_id).map(tierRecordFromRow),
    outletPrices: new Map(),
    permissions: mapDetailPermissions(permissions),
    listings,
    currencyCode: filledText(product.currency_code),
  };
}

/** What somebody's edits are held against: the units as an editor opened with them, and then as it last saved them. */
type OpenedUnits = Pick<StoredUnits, 'baseUomId' | 'stack' | 'tiers'>;

/** Gives the units as they were typed. A colleague's changes are saved along with them. */
export async function persistUomConfiguratorPayload(
  productId: string,
  payload: UomConfiguratorPayload,
  context: Context,
  { opened, current }: Record<'opened' | 'current', OpenedUnits>,
): Promise<StackEntry[]> {
  const typed = buildStackFromPayload(payload);
  const stack = withOthersUnits<StackEntry>({ opened: opened.stack, rows: typed }, current.stack);
  const baseUomId = (payload.baseUomId === opened.baseUomId && current.baseUomId) || payload.baseUomId;
  pickDefaultBuyUnit(stack, baseUomId);
  const answer = isCatalogContext(context)
    ? await apiClient.post<{ success?: boolean }>(stackPath(productId), { stack, base_uom_id: baseUomId })
    : await saveProductUomStack(productId, stack, baseUomId);
  if (answer.success === false) throw new Error('Failed to save unit settings.');
  return typed;
}

/** For an editor that stays open: what a colleague has changed since is theirs, at its first save and at every later one. */
export function saveUnitsSince(opened: OpenedUnits, productId: string, context: Context) {
  let last = opened;
  return async (draft: UnitsDraft): Promise<TierSaveResult> => {
    const { result, ...saved } = await saveUnits(productId, draft, context, last);
    last = saved;
    return result;
  };
}

/** Saves the units, then their volume prices. "rejected" is about the latter alone. */
export const saveUnitsDraft = async (productId: string, draft: UnitsDraft, context: Context): Promise<TierSaveResult> =>
  (await saveUnits(productId, draft, context)).result;

async function saveUnits(
  productId: string,
  draft: UnitsDraft,
  context: Context,
  since?: OpenedUnits,
): Promise<OpenedUnits & { result: TierSaveResult }> {
  const unitIds = new Map<UnitCardDraft, string>();
  for (const card of cardsOf(draft)) unitIds.set(card, await resolveCatalogUnitId(card.unit));
  const unitIdOf = (card: UnitCardDraft) => unitIds.get(card) ?? '';

  const current = await loadEditableUnits(productId, context);
  const opened = since ?? current;
  const payload = payloadFromDraft(draft, unitIdOf);
  const stack = await persistUomConfiguratorPayload(productId, payload, context, { opened, current });

  const typed = tiersFromDraft(draft, unitIdOf);
  const tiers = withOthersTiers({ from: opened.tiers, typed }, current.tiers);
  const result = await saveTiers(productId, areSame(current.tiers, tiers) ? null : tiers, context);
  const saved = { baseUomId: payload.baseUomId, stack, tiers: result.status === 'rejected' ? opened.tiers : typed };
  return { ...saved, result };
}

/** The whole set is saved: of a unit whose volume prices nobody touched here, it has those of now. */
function withOthersTiers({ from, typed }: Record<'from' | 'typed', TierRecord[]>, current: TierRecord[]): TierRecord[] {
  const units = new Set([...typed, ...current].map(({ uomId }) => uomId));
  return [...units].flatMap((unit) => {
    const of = (tiers: readonly TierRecord[]) => tiers.filter(({ uomId }) => uomId === unit);
    return of(areSame(of(from), of(typed)) ? current : typed);
  });
}

/** Null when nobody changed them. */
async function saveTiers(productId: string, tiers: TierRecord[] | null, context: Context): Promise<TierSaveResult> {
  if (isCatalogContext(context)) return tiers ? saveOnServerOnly(productId, tiers) : { status: 'confirmed' };
  if (tiers) return saveProductPriceTiers(productId, tiers);
  return { status: (await isOnline()) ? 'confirmed' : 'queued_offline' };
}

const areSame = (a: readonly TierRecord[], b: readonly TierRecord[]) =>
  normalizeTiersForCompare(a).join() === normalizeTiersForCompare(b).join();
