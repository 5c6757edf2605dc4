import { createStore, type StoreApi } from 'zustand';
import { showAlert } from '@/components/overlays/alerts';
import { changesWhatIsSold, shouldRefreshRegisterCatalog } from '@/lib/catalog/register-tables';
import { articleNumber, findByBarcode } from '@/lib/intake/library';
import { holdsMoreProductsThan, readOutletProducts } from '@/services/catalog/product-service';
import { priceCart } from '@/services/sales/till/catalog-pricing';
import { getLocalTillStockByProductIds, type StockByProduct } from '@/services/stock';
import { cartRestored, useCartStore } from '@/stores/cart';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { syncEvents } from '@/stores/sync-events';
import { type BarcodeIndex, buildProductBarcodeIndex, lookupProductByScan } from './barcode-index';
import { type RegisterScope, readRegisterProducts, readVanStock, stockInVan } from './read-catalog';
import { listCategories, patchProductStockInCatalog, type RegisterProduct } from './register-product';

/**
 * What a sync or another tab brings is read once it has ended and been quiet this long, or after the longest wait. An
 * import there tells of a few products at a time, for minutes.
 */
const QUIET_MS = 300;
const LONGEST_WAIT_MS = 10_000;

/** Up to so many products are read at once. Of more, a screenful or two come first: each lies on pages of its own. */
const READ_AT_ONCE = 1000;
export const FIRST_PRODUCTS = 60;

interface CatalogState {
  /**
   * Only the first load shows as loading, partial or failed: later ones leave what is there until they have more.
   * While it is partial the first products are there and sell, but nothing can be said to be missing.
   */
  status: 'loading' | 'partial' | 'ready' | 'failed';
  products: readonly RegisterProduct[];
  categories: readonly string[];
}

/**
 * The register's catalogue, kept in step with the database. One read runs at a time, so an older one never replaces a
 * newer one, and however many changes arrive meanwhile, one more follows.
 */
export class LiveCatalog {
  readonly state: StoreApi<CatalogState> = createStore<CatalogState>(() => ({
    status: 'loading',
    products: [],
    categories: [],
  }));

  readonly scope: RegisterScope;
  #codes: BarcodeIndex<RegisterProduct> = { products: [], byExactBarcode: new Map(), byLowerBarcode: new Map() };
  #places = new Map<string, number>();

  /** What is changed in this tab is read at once. The rest waits for the sync's end, also when a sale comes first. */
  #owedLoad: 'now' | 'after-sync' | null = 'now';
  #owedStock: Set<string> | 'all' = new Set();
  #isInFront = false;
  #isFollowing = false;
  #isReading = false;
  /** The stock after what was sold while a read lasts, which may still have that from before. */
  #soldMeanwhile = new Map<string, number>();
  #lastSale = Promise.resolve();
  #wait: { timer: ReturnType<typeof setTimeout>; since: number } | null = null;

  constructor(scope: RegisterScope) {
    this.scope = scope;
  }

  /** Begins to listen. After the function given back, nothing reaches the screen or the cart any more. */
  follow(): () => void {
    this.#isFollowing = true;
    const unsubscribe = localDataEvents.subscribe((event) => this.#hear(event));
    void this.#catchUp();
    return () => {
      this.#isFollowing = false;
      this.#endWait();
      unsubscribe();
    };
  }

  /** Behind another screen it only notes what it owes. */
  setInFront(isInFront: boolean): void {
    this.#isInFront = isInFront;
    if (this.#owedLoad) this.#owedLoad = 'now';
    void this.#catchUp();
  }

  retry(): void {
    this.state.setState({ status: 'loading' });
    this.#owedLoad = 'now';
    void this.#catchUp();
  }

  /** With the stock of this moment. */
  byId(productId: string): RegisterProduct | undefined {
    return this.state.getState().products[this.#places.get(productId) ?? -1];
  }

  byCode(code: string): RegisterProduct | undefined {
    const found =
      lookupProductByScan(this.#codes, code) ??
      findByBarcode(this.state.getState().products, code) ??
      // A product may have its number as its SKU alone.
      lookupProductByScan(this.#codes, articleNumber(code));
    return found && this.byId(found.id);
  }

  /** True once every product is there, false when they could not be read. Callers are answered in their order. */
  whenWhole(): Promise<boolean> {
    return new Promise((resolve) => {
      const check = ({ status }: CatalogState) => {
        if (status !== 'ready' && status !== 'failed') return;
        unsubscribe();
        resolve(status === 'ready');
      };
      const unsubscribe = this.state.subscribe(check);
      check(this.state.getState());
    });
  }

  #hear({ source, tables, productIds, isFromOtherTab }: LocalDataEvent): void {
    // The member's row names the place that they sell from.
    const mayHaveMoved = tables.includes('store_members');
    const touchesCatalog = shouldRefreshRegisterCatalog(tables);
    if (!touchesCatalog && !mayHaveMoved) return;

    const isLoad = changesWhatIsSold(tables);
    const isAtOnce = source === 'local-write' && !(isLoad && isFromOtherTab);
    if (isLoad) this.#owedLoad = isAtOnce ? 'now' : (this.#owedLoad ?? 'after-sync');
    else if (mayHaveMoved || !productIds?.length) this.#owedStock = 'all';
    else if (this.#owedStock !== 'all') for (const id of productIds) this.#owedStock.add(id);

    if (isAtOnce && this.#isReading && productIds?.length) this.#followSale(productIds);
    if (isAtOnce) void this.#catchUp();
    else this.#waitForQuiet(this.#wait?.since ?? Date.now());
  }

  #waitForQuiet(since: number): void {
    this.#endWait();
    const isOverdue = () => Date.now() - since >= LONGEST_WAIT_MS;
    const timer = setTimeout(
      () => {
        if (syncEvents.getState().isSyncing && !isOverdue()) return this.#waitForQuiet(since);
        this.#endWait();
        void this.#catchUp();
      },
      isOverdue() ? 0 : QUIET_MS,
    );
    this.#wait = { timer, since };
  }

  #endWait(): void {
    clearTimeout(this.#wait?.timer);
    this.#wait = null;
  }

  async #catchUp(): Promise<void> {
    if (this.#isReading) return;
    this.#isReading = true;
    while (this.#isFollowing && this.#isInFront) {
      const stock = this.#owedStock;
      const loads = this.#owedLoad === 'now' || (this.#owedLoad !== null && !this.#wait);
      if (!loads && stock !== 'all' && stock.size === 0) break;
      if (loads) this.#owedLoad = null;
      this.#owedStock = new Set();
      this.#soldMeanwhile.clear();
      if (loads && stock !== 'all' && stock.size > 0) this.#followSale([...stock]);
      try {
        await (loads ? this.#load() : this.#patchStock(stock));
      } catch (error) {
        this.#fail(error);
        break;
      }
      // More of a sync is on its way, and the wait's end brings the next read.
      if (this.#wait) break;
    }
    this.#isReading = false;
  }

  /** A load takes seconds on a busy machine, and the next customer may want the same goods. */
  #followSale(productIds: readonly string[]): void {
    this.#lastSale = this.#lastSale
      .then(async () => {
        const { storeId, userId, isVan } = this.scope;
        const stock = isVan
          ? stockInVan(await readVanStock(this.scope), productIds)
          : await getLocalTillStockByProductIds(storeId, userId, productIds);
        if (!this.#isFollowing) return;
        for (const [id, quantity] of stock) this.#soldMeanwhile.set(id, quantity);
        this.#showStock(stock);
      })
      // The read that lasts is followed by another.
      .catch((error) => console.warn('[POSScreen] The stock after a sale could not be read', error));
  }

  async #load(): Promise<void> {
    const [read] = await Promise.all([this.#readInSteps(), cartRestored]);
    const codes = await buildProductBarcodeIndex(read);
    if (!this.#isFollowing) return;
    const products = patchProductStockInCatalog(read, this.#soldMeanwhile);
    console.log('[POSScreen] Products loaded successfully:', products.length);
    // Without a pause from here on: a scan may come in any.
    this.#codes = codes;
    this.#places = new Map(products.map(({ id }, at) => [id, at]));
    this.state.setState({ status: 'ready', products, categories: listCategories(products) });

    const cart = useCartStore.getState();
    const inCart = cart.items.flatMap((line) => this.byId(line.product_id) ?? []);
    cart.applyLiveStock(new Map(inCart.map(({ id, stock_quantity }) => [id, stock_quantity])));
    // What a van holds says nothing of what is sold: an order may have other goods. None is a van that couldn't be read.
    // And when the goods have changed meanwhile, the cart may have newer prices than these.
    if (this.#owedLoad || (this.scope.isVan && !this.scope.takesOrder)) priceCart();
    else if (products.length > 0) cart.applyCatalogPrices(products);
  }

  /** An empty screen gets its first tiles ahead of the rest. They never reprice the cart, which would miss its products. */
  async #readInSteps(): Promise<RegisterProduct[]> {
    const isEmpty = this.state.getState().status === 'loading';
    if (isEmpty && !this.scope.isVan && (await holdsMoreProductsThan(READ_AT_ONCE))) {
      const [first] = await Promise.all([readRegisterProducts(this.scope, FIRST_PRODUCTS), cartRestored]);
      if (first.length < FIRST_PRODUCTS) return first;
      this.state.setState({ status: 'partial', products: first, categories: listCategories(first) });
    }
    return readRegisterProducts(this.scope);
  }

  async #patchStock(owed: ReadonlySet<string> | 'all'): Promise<void> {
    const { storeId, userId, isVan, takesOrder } = this.scope;
    const stock = isVan
      ? await readVanStock(this.scope).then((van) => (takesOrder ? stockInVan(van, this.#places.keys()) : van))
      : await getLocalTillStockByProductIds(storeId, userId, [...(owed === 'all' ? this.#places.keys() : owed)]);
    // Loading a van changes which products there are.
    const isOther = isVan && (await this.#holdsOtherGoods(stock));
    if (!this.#isFollowing) return;
    if (isOther) return this.#load();
    this.#showStock(new Map([...stock, ...this.#soldMeanwhile]));
  }

  /** A van may hold what the outlet no longer sells. That is asked each time: a read that failed left out the rest, too. */
  async #holdsOtherGoods(van: StockByProduct): Promise<boolean> {
    if ([...this.#places.keys()].some((id) => !van.has(id))) return true;
    const others = [...van.keys()].filter((id) => !this.#places.has(id));
    return others.length > 0 && (await readOutletProducts(this.scope.storeId, others)).length > 0;
  }

  #showStock(stock: ReadonlyMap<string, number>): void {
    this.state.setState(({ products }) => ({ products: patchProductStockInCatalog(products, stock) }));
    useCartStore.getState().applyLiveStock(stock);
  }

  /** What is shown stays, and the next change or return to the register loads anew. */
  #fail(error: unknown): void {
    console.error('[POSScreen] loadProducts() FAILED ✗', error);
    this.#owedLoad = 'now';
    if (!this.#isFollowing || ['ready', 'failed'].includes(this.state.getState().status)) return;
    this.state.setState({ status: 'failed' });
    showAlert('Error', 'Failed to load products. Please try again.');
  }
}
