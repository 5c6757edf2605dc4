import type { StoreApi } from 'zustand';
import { type BucketActions, reviewBucketActions } from '@/lib/intake/buckets';
import { applyCatalogCheck, prepareCatalogKeys } from '@/lib/intake/catalog-check';
import { amountText } from '@/lib/intake/cells';
import { editIntakeRow } from '@/lib/intake/editing';
import { resolveEffectiveProfile } from '@/lib/intake/profile';
import { type BulkReview, type ReviewOptions, reviewIntakeDraft } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import type { IntakeProfile } from '@/lib/intake/row-problems';
import { type SheetFilter, sheetRowPageIndex } from '@/lib/intake/sheet';
import { beginNextList, draftReviewOptions, type WizardState } from '@/lib/intake/wizard';
import { ungroupedFrancs } from '@/lib/money';
import { isOnline } from '@/lib/network';
import type { IntakeDraftState } from '@/services/catalog/intake/draft-state';
import type { KeptDraft } from '@/services/catalog/intake/kept-draft';
import { productService } from '@/services/catalog/product-service';
import { findDeletedProducts } from '@/services/catalog/product-service/duplicates';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import type { RowField, WorkbenchState } from './state';

// What every part of the workbench stands on: the draft, its review, and the sheet's place.

export interface WorkbenchCore {
  merchantId: string;
  catalogId: string;
  draft: KeptDraft;
  store: StoreApi<WorkbenchState>;
  /** The same object for the same rows and choices. */
  reviewOf(state: IntakeDraftState, outlet: OutletStock): BulkReview;
  /** Of the draft as it is now. */
  review(): BulkReview;
  /** The rows on which each quick fix can run now. */
  actions(): BucketActions;
  reviewOptions(): ReviewOptions | undefined;
  profile(): IntakeProfile | null;
  setWizard(change: WizardState | ((wizard: WizardState) => WizardState)): void;
  checkCatalog(rowIds?: readonly string[], maxAgeMs?: number): Promise<void>;
  /** Before rows are added: answers about an earlier list don't hold for them. */
  beginList(): void;
  editRow(id: string, change: Partial<BulkProductRow> | ((row: BulkProductRow) => BulkProductRow)): void;
  chooseFilter(filter: SheetFilter): void;
  /** On the page that shows the row, as soon as it is drawn. */
  focusField(rowId: string, field: RowField): void;
  /** From elsewhere: the table shows all rows then, on the page with this one. */
  openRow(id: string): void;
}

const RECHECK_AFTER_MS = 700;

/** "₵9.50" is typed as often as it is read, and "1.250" where francs are counted. Any other amount stays as typed. */
export const plainMoney = (typed: string, currency?: string): string =>
  /[^\d.,\s]/.test(typed) ? amountText(typed, currency) : ungroupedFrancs(typed, currency);

const withPlainMoney = ({ price, cost, ...others }: Partial<BulkProductRow>, currency?: string) => ({
  ...others,
  ...(price !== undefined && { price: plainMoney(price, currency) }),
  ...(cost !== undefined && { cost: plainMoney(cost, currency) }),
});

type OutletStock = Pick<WorkbenchState, 'keepsStock'> & { canAdjustStock: boolean };

/** Without a decision on stock, quantities count. */
export const isStockOff = ({ wizard }: IntakeDraftState, { keepsStock }: Pick<WorkbenchState, 'keepsStock'>): boolean =>
  !keepsStock || wizard.decisions.stockMode === 'none';

interface Reviewed {
  imported: readonly BulkProductRow[];
  options: string;
  unitReview: unknown;
  review: BulkReview;
}

export function createCore(
  place: { merchantId: string; catalogId: string },
  draft: KeptDraft,
  store: StoreApi<WorkbenchState>,
): WorkbenchCore {
  const reviews = new WeakMap<readonly BulkProductRow[], Reviewed>();
  const waiting = new Set<string>();
  let recheck: ReturnType<typeof setTimeout> | undefined;

  const reviewOptions = () => draftReviewOptions(draft.latest().wizard, isStockOff(draft.latest(), store.getState()));

  function reviewOf(state: IntakeDraftState, outlet: OutletStock): BulkReview {
    const { rows, imported, wizard } = state;
    const { unitReview } = wizard;
    const isOff = isStockOff(state, outlet);
    const options = JSON.stringify([outlet.canAdjustStock, isOff, wizard.profile, wizard.decisions.allowFractions]);
    const known = reviews.get(rows);
    if (known?.imported === imported && known.options === options && known.unitReview === unitReview)
      return known.review;
    const review = reviewIntakeDraft(rows, outlet.canAdjustStock, imported, draftReviewOptions(wizard, isOff));
    reviews.set(rows, { imported, options, unitReview, review });
    return review;
  }

  /** What the draft imported and somebody has deleted since may come again. */
  async function forgetDeleted(): Promise<void> {
    const { rows, imported } = draft.latest();
    const ids = [...rows, ...imported].flatMap(({ publishedProductId }) => publishedProductId ?? []);
    const deleted = ids.length ? await findDeletedProducts(ids) : new Set<string>();
    if (!deleted.size) return;
    const isLeft = ({ publishedProductId }: BulkProductRow) => !deleted.has(publishedProductId ?? '');
    draft.update((now) => ({ rows: now.rows.filter(isLeft), imported: now.imported.filter(isLeft) }));
  }

  async function checkCatalog(rowIds?: readonly string[], maxAgeMs = 0): Promise<void> {
    let check = store.getState().catalogCheck;
    if (!check || Date.now() - check.at > maxAgeMs) {
      const { merchantId, catalogId } = place;
      const read = await productService.listIntakeCatalogKeys({
        merchantId,
        catalogId,
        // This device's copy of any other outlet may be old.
        storeId: openStoreIdOf(useAuthStore.getState()),
        online: await isOnline(),
      });
      check = { ...read, catalogId, at: Date.now() };
      await prepareCatalogKeys(check);
      await forgetDeleted();
      store.setState({ catalogCheck: check });
    }
    const found = check;
    draft.setRows((rows) => applyCatalogCheck(rows, found, rowIds && new Set(rowIds)));
  }

  /** A renamed row may be another product now. Looked up once the person pauses: the list has thousands. */
  function recheckSoon(id: string): void {
    waiting.add(id);
    clearTimeout(recheck);
    recheck = setTimeout(() => {
      const ids = new Set(waiting);
      waiting.clear();
      const { catalogCheck } = store.getState();
      if (catalogCheck) draft.setRows((rows) => applyCatalogCheck(rows, catalogCheck, ids));
    }, RECHECK_AFTER_MS);
  }

  const review = () => {
    const { keepsStock, rights } = store.getState();
    return reviewOf(draft.latest(), { keepsStock, canAdjustStock: rights.canAdjustStock });
  };

  return {
    ...place,
    draft,
    store,
    reviewOf,
    review,
    actions: () => reviewBucketActions(review(), reviewOptions()),
    reviewOptions,
    profile: () => resolveEffectiveProfile(store.getState().businessProfile, draft.latest().wizard.profile),
    setWizard: (change) =>
      draft.update(({ wizard }) => ({ wizard: typeof change === 'function' ? change(wizard) : change })),
    checkCatalog,

    beginList() {
      const { wizard, rows } = draft.latest();
      const next = beginNextList(wizard, rows);
      if (!next) return;
      draft.update(() => next);
      store.setState({ answered: {}, notice: '', aiStatus: '', landingSummary: '' });
    },

    editRow(id, change) {
      const { busy, filter, held } = store.getState();
      if (busy) return;
      let isOther = false;
      draft.setRows((rows) =>
        rows.map((row) => {
          if (row.id !== id) return row;
          const next =
            typeof change === 'function' ? change(row) : editIntakeRow(row, withPlainMoney(change, draft.currency));
          isOther = next.name !== row.name || next.sku !== row.sku || next.barcode !== row.barcode;
          return next;
        }),
      );
      if (isOther) recheckSoon(id);
      if (filter !== 'all' && !held.has(id)) store.setState({ held: new Set([...held, id]) });
    },

    chooseFilter: (filter) => store.setState({ filter, held: new Set(), page: 0 }),

    focusField(rowId, field) {
      const { pageSize } = store.getState();
      const page = sheetRowPageIndex(draft.latest().rows, rowId, pageSize);
      store.setState({ query: '', filter: 'all', held: new Set(), page, focus: { rowId, field } });
    },

    openRow(id) {
      const { rows } = draft.latest();
      const { pageSize, query } = store.getState();
      if (!rows.some((row) => row.id === id)) return;
      const page = sheetRowPageIndex(rows, id, pageSize, query);
      store.setState({ filter: 'all', held: new Set(), page, selectedId: id, isEditorOpen: true });
    },
  };
}
