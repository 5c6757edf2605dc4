import { createStore, type StoreApi } from 'zustand';
import { showAlert, showError } from '@/components/overlays/alerts';
import { MERCHANT_PRODUCTS_PAGE_SIZE } from '@/lib/catalog/merchant-products';
import {
  type BatchProgress,
  countResultStatuses,
  latestResults,
  type PriceSaveResult,
  planBatches,
  remaining,
  runBatches,
} from '@/lib/pricing/session/batches';
import { buildSingleBookChanges, parseBookCellState } from '@/lib/pricing/session/book-grid';
import { type KeptOfProduct, pricesAfter } from '@/lib/pricing/session/kept';
import { SESSION_MAX_PRODUCTS, SESSION_MAX_ROWS } from '@/lib/pricing/session/money-cells';
import {
  buildReviewRows,
  countReview,
  type PriceOp,
  type PriceReviewRow,
  toSaveChanges,
} from '@/lib/pricing/session/review';
import {
  addMany,
  createSelection,
  loadRows,
  narrowUnits,
  type RowsPage,
  rowKey,
  type Selection,
  togglePick,
  type UnitScope,
} from '@/lib/pricing/session/rows';
import {
  applySaveResults,
  type BuyCostChange,
  buyCostChanges,
  catalogChanges,
  moneyCell,
  type PriceChange,
  type PriceRow,
} from '@/lib/pricing/session/saving';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { dropKeptPrices, notePrices } from '@/stores/kept-prices';

/** "all" works one rule out for every unit, "single" takes a price for each. */
export type PriceMode = 'all' | 'single';
type PriceStep = 'pick' | 'adjust' | 'single' | 'review' | 'save';

/** Whose prices are edited, and where they are kept. */
export interface PriceEditor {
  kind: 'catalog' | 'book';
  /** Over what went wrong. */
  title: string;
  texts: {
    loadFailed: string;
    tooManyRows(rows: string, limit: string): string;
    noUnits: string;
    narrow: [title: string, message: (count: string, limit: string) => string];
    cap: [title: string, message: (limit: string) => string];
    reloadFailed: [title: string, message: string];
  };
  fetchPage(productIds: string[]): Promise<RowsPage & { rows: PriceRow[] }>;
  send(changes: PriceChange[]): Promise<PriceSaveResult[]>;
  /** Where it is noted what stays at an old price. */
  keptListKey(productId: string): string;
  /** Outlets give up what they charge instead of the catalog's price. */
  followCatalog?(units: readonly { storeId: string; productId: string; uomId: string }[]): Promise<void>;
  /** One page of the products that match. */
  listProducts(page: { search: string; catalogId: string; limit: number; offset: number }): Promise<{
    products: readonly { id: string }[];
    total: number;
  }>;
}

export interface PriceSessionState {
  step: PriceStep;
  mode: PriceMode;
  picked: Selection;
  rows: readonly PriceRow[];
  scope: UnitScope;
  op: PriceOp;
  startValue: 'current' | 'public';
  /** Typed for single units, by row key. Not a number where what is typed is no price. */
  prices: ReadonlyMap<string, number>;
  excluded: ReadonlySet<string>;
  /** Cells as they are typed, by row key. */
  priceTexts: ReadonlyMap<string, string>;
  costTexts: ReadonlyMap<string, string>;
  issuesOnly: boolean;
  /** Somebody else had changed these before the last save: their new prices are worked out from other ones now. */
  conflicts: ReadonlySet<string>;
  busy: 'selecting' | 'loading' | 'saving' | 'reloading' | null;
  progress: BatchProgress;
  sent: { changes: readonly PriceChange[]; results: readonly PriceSaveResult[] } | null;
  /** The catalog's, once it is known. */
  currency: string | null;
  /** Saved by this session: a rule that is still set must not be worked out once more from the new price. */
  saved: ReadonlyMap<string, number>;
}

export const EMPTY_OPS = {
  percent: { kind: 'percent', direction: 'increase', percent: Number.NaN },
  amount: { kind: 'amount', direction: 'add', cents: Number.NaN },
  exact: { kind: 'exact', cents: Number.NaN },
} as const satisfies Record<PriceOp['kind'], PriceOp>;

const NO_PROGRESS: BatchProgress = { batchesDone: 0, batchesTotal: 0, saved: 0, unchanged: 0, conflicts: 0, failed: 0 };

const START: PriceSessionState = {
  step: 'pick',
  mode: 'all',
  picked: createSelection(),
  rows: [],
  scope: { kind: 'all_units' },
  op: EMPTY_OPS.percent,
  startValue: 'current',
  prices: new Map(),
  excluded: new Set(),
  priceTexts: new Map(),
  costTexts: new Map(),
  issuesOnly: false,
  conflicts: new Set(),
  busy: null,
  progress: NO_PROGRESS,
  sent: null,
  currency: null,
  saved: new Map(),
};

const withEntry = <Value>(map: ReadonlyMap<string, Value>, key: string, value: Value | undefined) => {
  const next = new Map(map);
  if (value === undefined) next.delete(key);
  else next.set(key, value);
  return next;
};
const keeping = <Value>(map: ReadonlyMap<string, Value>, keep: (key: string) => boolean) =>
  new Map([...map].filter(([key]) => keep(key)));

/** What would be saved. Of prices typed one by one only those units are there that have one. */
export function reviewOf(kind: PriceEditor['kind'], state: PriceSessionState): PriceReviewRow[] {
  const { rows, scope, op, startValue, prices, excluded, mode, currency } = state;
  const shown = mode === 'single' ? rows.filter(({ key }) => prices.has(key)) : narrowUnits(rows, scope);
  return buildReviewRows(shown, op, { editor: kind, startValue, manual: prices, excluded, currency });
}

export const costsOf = ({ rows, costTexts, excluded, mode }: PriceSessionState): BuyCostChange[] =>
  mode === 'single' ? buyCostChanges(rows, costTexts, excluded) : [];

/** Cells that hold a new value, and cells that hold none that can be read. */
export function countCells(kind: PriceEditor['kind'], { rows, priceTexts, costTexts }: PriceSessionState) {
  const byKey = new Map(rows.map((row) => [row.key, row]));
  const priceState = (key: string, text: string) => {
    const saved = byKey.get(key)?.current_cents ?? null;
    return kind === 'book' ? parseBookCellState(text, saved).state : moneyCell(text, saved).state;
  };
  const states = [
    ...[...priceTexts].map(([key, text]) => priceState(key, text)),
    ...[...costTexts].map(([key, text]) => moneyCell(text, byKey.get(key)?.own_cost_cents).state),
  ];
  return {
    changed: states.filter((state) => state !== 'unchanged' && state !== 'invalid').length,
    invalid: states.filter((state) => state === 'invalid').length,
  };
}

/** A price change from the pick of its products to the last retry, apart from any screen. */
export class PriceSession {
  readonly state: StoreApi<PriceSessionState> = createStore<PriceSessionState>(() => START);
  readonly editor: PriceEditor;

  constructor(editor: PriceEditor) {
    this.editor = editor;
  }

  get #now(): PriceSessionState {
    return this.state.getState();
  }
  #set = (change: Partial<PriceSessionState>): void => this.state.setState(change);

  toggle = (productId: string): void => this.#set({ picked: togglePick(this.#now.picked, productId) });
  clearPicked = (): void => this.#set({ picked: createSelection() });

  /** False when there is no room for all of them; then none is added. */
  pick = (productIds: readonly string[]): boolean => {
    const { selection, overflow } = addMany(this.#now.picked, productIds);
    const [title, message] = this.editor.texts.cap;
    if (overflow) showAlert(title, message(formatCount(SESSION_MAX_PRODUCTS)));
    else this.#set({ picked: selection });
    return !overflow;
  };

  async selectAllMatching(filter: { search: string; catalogId: string }, total: number): Promise<void> {
    if (this.#now.busy) return;
    this.#set({ busy: 'selecting' });
    try {
      const ids = await this.#listMatching(filter, total);
      if (ids) this.pick(ids);
    } catch (error) {
      showError('Catalog', messageOr(error, 'Could not select matching products.'));
    }
    this.#set({ busy: null });
  }

  /** Null when there are more than a session takes. */
  async #listMatching(filter: { search: string; catalogId: string }, reported: number): Promise<string[] | null> {
    const ids: string[] = [];
    let total = reported;
    while (ids.length < total && total <= SESSION_MAX_PRODUCTS) {
      const page = { ...filter, limit: MERCHANT_PRODUCTS_PAGE_SIZE, offset: ids.length };
      const { products, total: now } = await this.editor.listProducts(page);
      total = now;
      ids.push(...products.map(({ id }) => id));
      if (products.length === 0) break;
    }
    if (total <= SESSION_MAX_PRODUCTS) return ids;
    const [title, message] = this.editor.texts.narrow;
    showAlert(title, message(formatCount(total), formatCount(SESSION_MAX_PRODUCTS)));
    return null;
  }

  /** Reads the units of the picked products, and goes on with them. False when the person stays where they were. */
  async load(mode: PriceMode): Promise<boolean> {
    const { busy, picked } = this.#now;
    if (busy || picked.length === 0) return false;
    const { title, texts, fetchPage } = this.editor;
    this.#set({ busy: 'loading' });
    let rows: PriceRow[] = [];
    try {
      const loaded = await loadRows(picked, fetchPage);
      if ('error' in loaded) {
        const [count, limit] = [formatCount(loaded.rowCount), formatCount(SESSION_MAX_ROWS)];
        showAlert('Too many unit rows', texts.tooManyRows(count, limit));
      } else if (loaded.rows.length === 0) {
        showAlert('No sellable units', texts.noUnits);
      } else if (new Set(loaded.rows.map(({ currency_code }) => currency_code)).size > 1) {
        showAlert('Two currencies', 'These products are sold in two currencies. Pick those of one catalog.');
      } else {
        rows = loaded.rows;
      }
    } catch (error) {
      showError(title, messageOr(error, texts.loadFailed));
    }
    this.#set({ busy: null, ...(rows.length > 0 && this.#withRows(rows, mode)) });
    return rows.length > 0;
  }

  /** What was typed stays for the units that are there again. */
  #withRows(rows: PriceRow[], mode: PriceMode): Partial<PriceSessionState> {
    const { prices, excluded, priceTexts, costTexts, scope, saved, op, sent } = this.#now;
    const keys = new Set(rows.map(({ key }) => key));
    const isThere = (key: string) => keys.has(key);
    const isScopeGone = scope.kind === 'unit' && !rows.some(({ uom_id }) => uom_id === scope.uom_id);
    return {
      rows,
      mode,
      step: mode === 'single' ? 'single' : 'adjust',
      prices: keeping(prices, (key) => isThere(key) && !saved.has(key)),
      excluded: new Set([...excluded].filter(isThere)),
      priceTexts: keeping(priceTexts, isThere),
      costTexts: keeping(costTexts, isThere),
      issuesOnly: false,
      conflicts: new Set(),
      // A rule that was sent is done with, also when no answer came: these may be the prices that it made.
      saved: new Map(),
      sent: null,
      ...(sent && { op: EMPTY_OPS[op.kind] }),
      ...(isScopeGone && { scope: { kind: 'default_unit' } as const }),
    };
  }

  setCurrency = (currency: string | null): void => this.#set({ currency });
  setOp = (op: PriceOp): void => this.#set({ op });
  setScope = (scope: UnitScope): void => this.#set({ scope });
  setStartValue = (startValue: 'current' | 'public'): void => this.#set({ startValue });
  setIssuesOnly = (issuesOnly: boolean): void => this.#set({ issuesOnly });
  typePrice = (key: string, text: string): void =>
    this.#set({
      priceTexts: withEntry(this.#now.priceTexts, key, text),
      prices: withEntry(this.#now.prices, key, undefined),
    });
  /** The cell shows its saved price again. */
  restorePrice = (key: string): void => this.#set({ priceTexts: withEntry(this.#now.priceTexts, key, undefined) });
  typeCost = (key: string, text: string): void => this.#set({ costTexts: withEntry(this.#now.costTexts, key, text) });

  /** From the rule, or with the prices that were typed. */
  review = (): void => {
    const { mode, rows, priceTexts, prices } = this.#now;
    const typed = rows.flatMap(({ key, current_cents }) => {
      const { cents } = moneyCell(priceTexts.get(key) ?? '', current_cents);
      return cents === null ? [] : [[key, cents] as const];
    });
    this.#set({
      step: 'review',
      issuesOnly: false,
      ...(mode === 'single' && { prices: new Map([...prices, ...typed]) }),
    });
  };

  /** A price typed into the review. An emptied cell goes back to what it was before. */
  editProposed = (key: string, text: string): void => {
    const { prices, priceTexts, mode, rows, saved } = this.#now;
    const before =
      mode === 'single' ? (rows.find((row) => row.key === key)?.current_cents ?? Number.NaN) : saved.get(key);
    const { cents } = moneyCell(text);
    this.#set({
      prices: withEntry(prices, key, text.trim() ? (cents ?? Number.NaN) : before),
      priceTexts: withEntry(priceTexts, key, undefined),
    });
  };

  toggleExcluded = (key: string): void => {
    const excluded = new Set(this.#now.excluded);
    if (!excluded.delete(key)) excluded.add(key);
    this.#set({ excluded });
  };
  excludeAll = (keys: readonly string[]): void => this.#set({ excluded: new Set([...this.#now.excluded, ...keys]) });

  /** Nothing is left out any more, and no price stands against the rule. */
  resetReview = (): void =>
    this.#set({ excluded: new Set(), ...(this.#now.mode === 'all' && { prices: this.#now.saved }), issuesOnly: false });

  back = (): void => {
    const { step, mode } = this.#now;
    this.#set({ step: step === 'review' ? (mode === 'single' ? 'single' : 'adjust') : 'pick' });
  };

  /** What the press of "Save" would send. */
  changes(): PriceChange[] {
    const { kind } = this.editor;
    const { mode, rows, priceTexts } = this.#now;
    if (kind === 'book' && mode === 'single') return buildSingleBookChanges(rows, priceTexts);
    const review = reviewOf(kind, this.#now);
    if (countReview(review).invalid > 0) return [];
    return kind === 'book' ? toSaveChanges(review) : catalogChanges(review, costsOf(this.#now));
  }

  async save(): Promise<void> {
    if (this.#now.busy) return;
    const changes = this.changes();
    if (changes.length > 0) await this.#send(changes, { changes, results: [] });
  }

  /** What failed, and what somebody else had changed, goes again as it was. */
  async retry(): Promise<void> {
    const { sent, busy } = this.#now;
    const again = sent ? remaining(sent.changes, sent.results) : [];
    if (sent && !busy && again.length > 0) await this.#send(again, sent);
  }

  async #send(changes: readonly PriceChange[], of: NonNullable<PriceSessionState['sent']>): Promise<void> {
    const resent = new Set(changes.map(rowKey));
    const done = of.results.filter((result) => !resent.has(rowKey(result)));
    const before = countResultStatuses(done);
    const batches = planBatches(changes);
    this.#set({ busy: 'saving', step: 'save', progress: { ...NO_PROGRESS, ...before, batchesTotal: batches.length } });
    try {
      const { results } = await runBatches(batches, this.#sendBatch, (progress) =>
        this.#set({
          progress: {
            ...progress,
            saved: before.saved + progress.saved,
            unchanged: before.unchanged + progress.unchanged,
          },
        }),
      );
      this.#noteLost(changes, results);
      const sent = { changes: of.changes, results: [...done, ...results] };
      this.#set({ sent, ...this.#settled(changes, results) });
      // What an earlier call has saved is noted already.
      const isNews = new Set(changes.map(({ product_id }) => product_id));
      const products = pricesAfter(this.#now.rows, sent, this.#now.excluded).filter(({ productId }) =>
        isNews.has(productId),
      );
      notePrices(products.map((product) => ({ ...product, key: this.editor.keptListKey(product.productId) })));
    } finally {
      this.#set({ busy: null });
    }
  }

  /** Prices that may have been saved by a call whose answer got lost. */
  #lost = new Map<string, number | null | undefined>();

  #noteLost(changes: readonly PriceChange[], results: readonly PriceSaveResult[]): void {
    const answers = latestResults(results);
    for (const change of changes) {
      const key = rowKey(change);
      if (answers.get(key)?.status === 'error') this.#lost.set(key, change.sell_price_cents);
      else this.#lost.delete(key);
    }
  }

  /** What the server says nothing of can't count as saved. */
  #sendBatch = async (changes: PriceChange[]): Promise<PriceSaveResult[]> => {
    const answers = latestResults(await this.editor.send(changes));
    // The person's own price isn't a colleague's: from it, a changed rise would be worked out a second time.
    const own = changes.flatMap((change) => {
      const { status, current_cents, snapshot_token } = answers.get(rowKey(change)) ?? {};
      const isOwn = status === 'conflict' && current_cents != null && current_cents === this.#lost.get(rowKey(change));
      return isOwn && snapshot_token ? { ...change, expected_token: snapshot_token } : [];
    });
    if (own.length > 0)
      for (const [key, answer] of latestResults(await this.editor.send(own))) answers.set(key, answer);
    return changes.map(
      ({ product_id, uom_id }) =>
        answers.get(rowKey({ product_id, uom_id })) ?? {
          product_id,
          uom_id,
          status: 'error',
          error: 'Missing save result',
        },
    );
  };

  /** The rows as the server has them now. What was saved is no longer a draft. */
  #settled(changes: readonly PriceChange[], results: readonly PriceSaveResult[]): Partial<PriceSessionState> {
    const { rows, mode, prices, priceTexts, costTexts, saved } = this.#now;
    const answers = latestResults(results);
    const done = changes.filter((change) => ['saved', 'unchanged'].includes(answers.get(rowKey(change))?.status ?? ''));
    const priced = done.filter(({ sell_price_cents }) => sell_price_cents !== undefined);
    const pricedKeys = new Set(priced.map(rowKey));
    const costKeys = new Set(done.filter(({ buy_cost_cents }) => buy_cost_cents !== undefined).map(rowKey));
    const pins = priced.flatMap((change) =>
      change.sell_price_cents == null ? [] : [[rowKey(change), change.sell_price_cents] as const],
    );
    return {
      rows: applySaveResults(rows, changes, results, { isPublicPrice: this.editor.kind === 'catalog' }),
      priceTexts: keeping(priceTexts, (key) => !pricedKeys.has(key)),
      costTexts: keeping(costTexts, (key) => !costKeys.has(key)),
      ...(mode === 'single'
        ? { prices: keeping(prices, (key) => !pricedKeys.has(key)) }
        : { prices: new Map([...prices, ...pins]), saved: new Map([...saved, ...pins]) }),
    };
  }

  /** For the products that are named on the last page, the outlets' own prices end. */
  async followCatalog(products: readonly KeptOfProduct[]): Promise<void> {
    const units = products.flatMap(({ productId, kept }) =>
      kept.flatMap(({ storeId, uomId }) => (storeId ? [{ storeId, productId, uomId }] : [])),
    );
    try {
      await this.editor.followCatalog?.(units);
    } catch (error) {
      return showError(this.editor.title, messageOr(error, 'Unable to switch to the catalog price right now.'));
    }
    const rows = this.#now.rows.map((row) => {
      const done = units.filter(({ productId, uomId }) => productId === row.product_id && uomId === row.uom_id);
      if (done.length === 0) return row;
      const outlet_prices = row.outlet_prices?.filter(
        ({ store_id }) => !done.some(({ storeId }) => storeId === store_id),
      );
      return { ...row, outlet_prices, outlet_override_count: outlet_prices?.length ?? 0 };
    });
    this.#set({ rows });
    dropKeptPrices(
      products.map(({ productId, kept }) => ({
        key: this.editor.keptListKey(productId),
        kept: kept.filter(({ storeId }) => storeId),
      })),
    );
  }

  /** Reads the units that others may have changed, and goes back to editing with what isn't saved yet. */
  async reviewConflicts(): Promise<void> {
    const { sent, busy, mode } = this.#now;
    if (!sent || busy) return;
    const { kind, texts, fetchPage } = this.editor;
    const answered = sent.results.filter(({ status }) => status !== 'error');
    this.#set({ busy: 'reloading' });
    let reloaded: PriceRow[] = [];
    let isRead = true;
    try {
      const loaded = await loadRows(
        answered.map(({ product_id }) => product_id),
        fetchPage,
      );
      if ('rows' in loaded) reloaded = loaded.rows;
    } catch (error) {
      const [title, message] = texts.reloadFailed;
      showError(title, messageOr(error, message));
      isRead = false;
    }
    // A book's answer to a conflict says enough to go on with.
    if (!isRead && kind === 'catalog') return this.#set({ busy: null });

    const rows = applySaveResults(this.#now.rows, [], sent.results, { reloaded });
    const current = new Map(rows.map(({ key, current_cents }) => [key, current_cents]));
    const pinned = [...this.#now.saved].map(([key, cents]) => [key, current.get(key) ?? cents] as const);
    const conflicts = new Set(sent.results.filter(({ status }) => status === 'conflict').map(rowKey));
    this.#set({
      busy: null,
      rows,
      conflicts,
      issuesOnly: conflicts.size > 0,
      saved: new Map(pinned),
      ...(mode === 'all' && { prices: new Map([...this.#now.prices, ...pinned]) }),
      step: kind === 'book' && mode === 'single' ? 'single' : 'review',
    });
  }

  /** Something was typed that the server doesn't have yet. */
  hasEdits(): boolean {
    const { step, sent, busy, rows, prices, saved } = this.#now;
    if (busy === 'saving') return true;
    if (step === 'save') return sent !== null && remaining(sent.changes, sent.results).length > 0;
    const { changed, invalid } = countCells(this.editor.kind, this.#now);
    const isTyped = rows.some(
      ({ key, current_cents }) => prices.has(key) && !saved.has(key) && prices.get(key) !== current_cents,
    );
    return changed + invalid > 0 || isTyped || (step === 'review' && this.changes().length > 0);
  }
}
