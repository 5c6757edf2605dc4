/*
 * Lists the further actions on a pile, beside the main one that computeBucketAction picks, and
 * holds the hint for each reason. furtherFixes switches on the filter and takes its ids from the
 * sorted actions, or filters them out of the review and the rows. An action whose id list is empty
 * drops out. Running an entry calls a workbench method or opens a route.
 */
import { router } from 'expo-router';
import type { BucketActions } from '@/lib/intake/buckets';
import { canImportAsNew } from '@/lib/intake/import-results';
import { PRICES_STAY } from '@/lib/intake/landing';
import type { BulkReview, ReasonCode } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { saysPieces } from '@/lib/intake/said';
import type { SheetFilter } from '@/lib/intake/sheet';
import { canSellWhole } from '@/lib/intake/unit-fixes';
import { rowsNeedingUnitReview } from '@/lib/intake/unit-review';
import { priceUpdateRoute } from '@/stores/products-to-price';
import type { IntakeWorkbench } from '../workbench';
import { isLinking } from '../workbench/cleanup';

export interface Fix {
  title: string;
  run(): void;
}

/** What a pile waits for, in a line over its rows. */
export const BUCKET_HINTS: Record<ReasonCode, string> = {
  failed: 'These were not imported. Each row says why.',
  catalog: `Your catalog seems to have these products already. ${PRICES_STAY} “Catalog listings” turns them on at an outlet that doesn’t sell them yet.`,
  duplicate: 'These repeat another row, or a product that was imported before.',
  photos: 'Their photos still have to be read.',
  price: 'Type a selling price, or fill it from the cost.',
  pack: 'It isn’t clear how many are in a pack.',
  units: 'Check how each product comes, then apply its units.',
  other: 'Each row says what to fix.',
};

/** Everything else that can be done to a pile as a whole. */
export function furtherFixes(
  filter: SheetFilter,
  actions: BucketActions,
  review: BulkReview,
  workbench: IntakeWorkbench,
  rows: readonly BulkProductRow[],
): Fix[] {
  // Gives a list of one entry or none, so that the cases can spread it. The ids are bound here,
  // and run is called as a plain function, so the workbench methods passed in must not depend on
  // their this value.
  const offer = (ids: readonly string[], title: (count: number) => string, run: (ids: readonly string[]) => void) =>
    ids.length ? [{ title: title(ids.length), run: () => run(ids) }] : [];
  switch (filter) {
    // The last two entries show only if they reach more rows than the step before. With 4 ids in
    // units, 6 in oneTap and 6 in ignoreUnits, “Apply all 6, also the unsure ones” appears, but
    // “Take 6 as they are” doesn't, as 6 is not more than 6. In the template entry, the inner rows
    // are ids and hide the parameter of that name.
    case 'units':
      return [
        ...offer(
          rowsNeedingUnitReview(rows, workbench.draft.latest().wizard.unitReview),
          (n) => `Sell ${n} as they are packed now`,
          workbench.keepUnits,
        ),
        ...offer(
          // Of what has 12.5 in stock none is a piece.
          review.reasons.flatMap(({ row }) =>
            row.packaging?.needsSellingUnit && saysPieces(row) && !/\.\d/.test(row.stockQty) ? row.id : [],
          ),
          (n) => `Sell ${n} by the piece, as the list says`,
          (ids) => workbench.setSellingUnit(ids, 'Piece'),
        ),
        ...actions.templates.flatMap(({ names, ids }) =>
          offer(
            ids,
            (n) => `${n} as ${names.join(' → ')}`,
            (rows) => workbench.applyTemplate(rows, names),
          ),
        ),
        ...(actions.oneTap.length > actions.units.length
          ? offer(actions.oneTap, (n) => `Apply all ${n}, also the unsure ones`, workbench.applyUnits)
          : []),
        ...(actions.ignoreUnits.length > actions.oneTap.length
          ? offer(actions.ignoreUnits, (n) => `Take ${n} as they are`, workbench.ignoreUnits)
          : []),
      ];
    // The three entries draw on separate lists, so a row may be counted in more than one of them.
    case 'pack':
      return [
        ...offer(
          // Only where the list gives the pack a price: a plain one may be for a single item.
          rows.filter((row) => canSellWhole(row) && row.packaging?.uncounted?.price).map(({ id }) => id),
          (n) => `Sell ${n} by the whole pack`,
          workbench.sellWhole,
        ),
        ...offer(actions.nameReading, (n) => `Take ${n} from the names`, workbench.readNames),
        ...offer(actions.ignorePack, (n) => `Sell ${n} as single items`, workbench.ignorePack),
      ];
    // The flag given to skip sets rows aside when true; 'skipped' passes false to bring them back.
    case 'duplicate':
      return [
        ...offer(actions.keepBoth, (n) => `Keep ${n} as products of their own`, workbench.keepBoth),
        ...offer(
          actions.skipCopies,
          (n) => `Skip ${n}`,
          (ids) => workbench.skip(ids, true),
        ),
      ];
    case 'catalog': {
      // These are ids of catalog products, not of rows, because the price route is built from
      // products. A row without a match yields an empty array, which flatMap drops.
      const known = review.reasons.flatMap(({ code, row }) =>
        code === 'catalog' && row.catalogMatch ? row.catalogMatch.productId : [],
      );
      return [
        ...offer(
          known,
          () => 'Update their prices',
          (ids) => router.push(priceUpdateRoute(ids, `/merchant/bulk?view=table&catalogId=${workbench.catalogId}`)),
        ),
        ...offer(actions.include, (n) => `Import ${n} anyway`, workbench.include),
        ...offer(
          actions.clearSku,
          (n) => `Clear ${n} SKUs`,
          (ids) => void workbench.clearMatchedCodes(ids, 'sku', true),
        ),
        ...offer(
          actions.clearBarcode,
          (n) => `Clear ${n} barcodes`,
          (ids) => void workbench.clearMatchedCodes(ids, 'barcode', true),
        ),
        ...offer(
          actions.skipMatched,
          (n) => `Skip ${n}`,
          (ids) => workbench.skip(ids, true),
        ),
      ];
    }
    // Returned without a spread, since offer already gives the list.
    case 'skipped':
      return offer(
        actions.unskip,
        (n) => `Bring ${n} back`,
        (ids) => workbench.skip(ids, false),
      );
    case 'imported': {
      // Rows for which isLinking holds stay out even with a published product id, so clearing
      // doesn't remove them. clearImported takes the rows themselves, unlike most methods here,
      // which take ids.
      const imported = rows.filter((row) => row.publishedProductId && !isLinking(row));
      return [
        { title: 'See the products', run: () => router.push('/merchant/products') },
        ...(imported.length
          ? [{ title: `Clear ${imported.length} imported rows`, run: () => void workbench.clearImported(imported) }]
          : []),
      ];
    }
    case 'failed': {
      // Only rows that canImportAsNew accepts count here. The download below stands apart from
      // that: one row with a publishError is enough for it.
      const refused = review.reasons.filter(({ code, row }) => code === 'failed' && canImportAsNew(row));
      return [
        ...offer(
          refused.map(({ row }) => row.id),
          (n) => `Import ${n} as new`,
          workbench.importAsNew,
        ),
        // A run that was broken off leaves rows here that nobody refused.
        ...(rows.some(({ publishError }) => publishError)
          ? [{ title: 'Download failed rows', run: () => void workbench.downloadFailedRows() }]
          : []),
      ];
    }
    case 'other': {
      // Read from the store without subscribing, so changed rights show once the list is built
      // again. Whoever may adjust stock gets no entry, as their quantities needn't be cleared for
      // lack of that right.
      const { canAdjustStock } = workbench.store.getState().rights;
      return canAdjustStock ? [] : [{ title: 'Clear opening quantities', run: workbench.clearHeldStock }];
    }
    // 'price' and 'photos' end here as well; their main action is all that is offered.
    default:
      return [];
  }
}
