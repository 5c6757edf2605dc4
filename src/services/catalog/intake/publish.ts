import { withDbTransaction } from '@/db/db-queue';
import { savedBarcode } from '@/lib/intake/library';
import { openingStockForPublish, type StockPlaces } from '@/lib/intake/opening-stock';
import { measuredUnitType } from '@/lib/intake/packaging-text';
import { type BulkProductRow, rowImages, type StockMode } from '@/lib/intake/row';
import {
  attachIntakeLevelFractional,
  type IntakeFractionalSettings,
  lowStockOf,
  type PackagingPublishPlan,
  preparePackagingPublish,
} from '@/lib/intake/row-problems';
import {
  defaultUnitFractional,
  HIDDEN_UNIT_UNSUPPORTED_MESSAGE,
  NO_SELLING_UNIT_MESSAGE,
  resolveRowUnitChoices,
  rowUnitReviewProblem,
  type UnitReviewState,
} from '@/lib/intake/unit-review';
import type { ServerRow } from '@/lib/values/server-row';
import { apiClient, ofOutlet } from '@/services/api';
import { localDataEvents } from '@/stores/local-data-events';
import { applyProductRow, applyUomStackRow } from '../catalog-rows';
import { attachMediaToProduct } from '../media-library';
import { cacheGlobalUnitReferences, loadGlobalUnitCatalog, resolveCatalogUnitId } from '../units/global-units';
import { intakePath } from './api';

// One draft row becomes a product of the catalog.

type Unit = Awaited<ReturnType<typeof loadGlobalUnitCatalog>>[number];
type UnitReference = Parameters<typeof cacheGlobalUnitReferences>[0][number];

export interface PublishOptions {
  /** Called right before the request leaves the device. */
  beforeSend?: () => void | Promise<void>;
  canAdjustStock?: boolean;
  stockMode?: StockMode;
  stockPlaces?: StockPlaces;
  intakeFractional?: IntakeFractionalSettings;
  unitReview?: UnitReviewState | null;
  /** The server keeps which units are sold, and which can be split. */
  reviewedUnitFlags?: boolean;
  units?: KnownUnits;
}

/** The shared units, read once for many products, and again after one was made. */
export interface KnownUnits {
  read(): Promise<Unit[]>;
  forget(): void;
}

export function knownUnits(): KnownUnits {
  let known: Promise<Unit[]> | null = null;
  const forget = () => {
    known = null;
  };
  return {
    forget,
    read() {
      known ??= loadGlobalUnitCatalog().catch((error) => {
        forget();
        throw error;
      });
      return known;
    },
  };
}

export interface PublishResult {
  productId: string;
  /** Empty when all went well. */
  warning: string;
  mediaAttached: boolean;
}

interface PublishLevel {
  uom_id: string;
  name: string;
  factor: number;
  sell_price_cents: number | null;
  buy_cost_cents: number | null;
  is_fractional?: boolean;
  allow_selling?: boolean;
}

const keyOf = (name: string) => name.trim().toLowerCase();

const unitNamed = (units: readonly Unit[], name: string): Unit | undefined =>
  units.find((unit) => [unit.name, unit.abbr].some((known) => known && keyOf(known) === keyOf(name)));

/** A unit that the import makes has no type yet but what its name says. */
const typeOfUnit = (unit: Unit | undefined, name: string) => unit?.type ?? measuredUnitType(name);

/** By unit name and abbreviation. */
export async function loadUnitTypes(): Promise<Map<string, string | null>> {
  const units = await loadGlobalUnitCatalog();
  return new Map(
    units.flatMap(({ name, abbr, type }) =>
      [name, abbr].filter((word) => word?.trim()).map((word) => [keyOf(word), type ?? null] as const),
    ),
  );
}

/** Rows that are published side by side must not make one new unit twice. */
const resolving = new Map<string, Promise<string>>();

function resolveIntakeUnit(name: string, unit: Unit | undefined): Promise<string> {
  const key = keyOf(name);
  const pending = resolving.get(key);
  if (pending) return pending;
  const wanted = unit ?? ({ id: `fallback-${key}`, name, abbr: '', isFallback: true } as Unit);
  const resolved = resolveCatalogUnitId(wanted).finally(() => resolving.delete(key));
  resolving.set(key, resolved);
  return resolved;
}

const cents = (amount: number | null) => (amount === null ? null : Math.round(amount * 100));

/** What the merchant chose for each unit; null where the choices don't fit the levels. */
function choicesFor(row: BulkProductRow, plan: PackagingPublishPlan, units: readonly Unit[], options: PublishOptions) {
  const typeOf = (name: string) => typeOfUnit(unitNamed(units, name), name);
  const choices = resolveRowUnitChoices(row, options.unitReview, typeOf, options.intakeFractional?.allowFractions);
  if (choices?.length !== plan.levels.length) return null;
  if (!choices.some(({ sell }) => sell)) throw new Error(NO_SELLING_UNIT_MESSAGE);
  if (!options.reviewedUnitFlags && choices.some(({ sell }) => !sell)) throw new Error(HIDDEN_UNIT_UNSUPPORTED_MESSAGE);
  return choices;
}

async function publishLevels(row: BulkProductRow, plan: PackagingPublishPlan, options: PublishOptions) {
  const shared = options.units ?? knownUnits();
  const units = await shared.read();
  const choices = choicesFor(row, plan, units, options);
  const { intakeFractional, reviewedUnitFlags } = options;
  const levels: PublishLevel[] = [];
  const references: UnitReference[] = [];
  for (const [index, { name, factor, sell, cost }] of plan.levels.entries()) {
    const unit = unitNamed(units, name);
    const uom_id = await resolveIntakeUnit(name, unit);
    if (!unit) shared.forget();
    const type = typeOfUnit(unit, name);
    references.push({ id: uom_id, name: unit?.name ?? name, abbreviation: unit?.abbr || name, type });
    const level = { uom_id, name, factor, sell_price_cents: cents(sell), buy_cost_cents: cents(cost) };
    const choice = choices?.[index];
    levels.push(
      reviewedUnitFlags
        ? {
            ...level,
            is_fractional: choice?.fractional ?? defaultUnitFractional(type, intakeFractional?.allowFractions),
            allow_selling: choice?.sell ?? true,
          }
        : attachIntakeLevelFractional<PublishLevel>(level, intakeFractional, type),
    );
  }
  return { levels, references };
}

interface PublishAnswer {
  product: ServerRow & { id: string; uom_stacks?: ServerRow[] };
  units?: UnitReference[];
}

/** The opening stock comes with the next sync, so the product starts with none here. */
const mirrorProduct = ({ product, units }: PublishAnswer, references: readonly UnitReference[]) =>
  withDbTransaction(async (db) => {
    await cacheGlobalUnitReferences(units ?? references, db);
    await applyProductRow(db, { ...product, stock_quantity: 0 });
    for (const stack of product.uom_stacks ?? []) await applyUomStackRow(db, stack);
  }, 'product-intake:ack');

/** Told once for many products: each time, a till in another tab reads its whole catalogue again. */
export const announceImportedProducts = (): void =>
  localDataEvents.emit({ source: 'local-write', reason: 'product-intake', tables: ['products', 'product_uom_stacks'] });

export async function linkIntakePhotos(productId: string, row: BulkProductRow, confirmReuse = false): Promise<void> {
  for (const [index, { id, reuse = false }] of rowImages(row).entries())
    await attachMediaToProduct(productId, id, { makePrimary: index === 0, confirmReuse: confirmReuse || reuse });
}

/**
 * Fails before the server has the product, and never after: what goes wrong then is a warning, so that no product is
 * sent twice.
 */
export async function publishIntakeRow(
  row: BulkProductRow,
  merchantId: string,
  catalogId: string,
  storeId: string | null,
  options: PublishOptions = {},
): Promise<PublishResult> {
  if (!row.publicationId) throw new Error('Save this draft before importing.');
  const { canAdjustStock = true, stockMode, intakeFractional } = options;
  const openingStockOff = canAdjustStock && stockMode === 'none';
  const plan = preparePackagingPublish(row, { openingStockOff, intakeFractional });
  // A row that may have reached the server goes where it went the first time.
  const outlet = (row.publishAttemptAt && row.publishStoreId) || storeId;
  const stockPlaces = outlet === storeId ? options.stockPlaces : undefined;
  const stock = openingStockForPublish(row, canAdjustStock, stockMode, stockPlaces);
  const problem = rowUnitReviewProblem(row, options.unitReview);
  if (problem) throw new Error(problem);
  const { levels, references } = await publishLevels(row, plan, options);

  await options.beforeSend?.();
  const answer = await apiClient.post<PublishAnswer>(
    intakePath(merchantId, '/publish'),
    {
      request_id: row.publicationId,
      catalog_id: catalogId,
      name: row.name.trim(),
      sku: row.sku.trim() || null,
      barcode: savedBarcode(row.barcode) || null,
      shelf_label_id: row.shelfLabelId,
      ...(row.taxonomyLeafId && { taxonomy_leaf_id: row.taxonomyLeafId }),
      low_stock_threshold: lowStockOf(row),
      ...(row.taxExempt && { tax_exempt: true }),
      // A colleague may bring in the same list at this moment.
      unless_in_catalog: !row.catalogMatch?.include,
      levels,
      ...stock,
      store_id: outlet,
    },
    ofOutlet(storeId),
  );

  const productId = answer.product.id;
  const warnings: string[] = [];
  await mirrorProduct(answer, references).catch((error) => {
    console.warn('[product-intake] The imported product could not be written here:', error);
    warnings.push('Imported on the server. Device data will refresh on the next sync.');
  });
  let mediaAttached = true;
  await linkIntakePhotos(productId, row).catch((error) => {
    console.warn('[product-intake] A photo could not be linked:', error);
    warnings.push('The product was imported, but its photo could not be linked. Retry the photo link below.');
    mediaAttached = false;
  });
  return { productId, warning: warnings.join(' '), mediaAttached };
}
