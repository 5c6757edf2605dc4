import { createStore } from 'zustand/vanilla';
import { aheadOfSlices } from '@/db/read-slices';
import { EMPTY_SNAPSHOT, type StockloomSnapshot } from '@/lib/stock/workspace';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { STOCK_TABLES } from '../movements';
import type { Warehouse } from '../warehouses';
import type { LiveCommandDeps } from './context';
import { readBalances } from './read-balances';
import { type ReadRecords, readStockRecords } from './read-ledger';
import { readPlaces } from './read-places';
import { readProducts } from './read-products';
import { askOutletWarehouses, askSuppliers, narrowToOutlet } from './server-scope';
import { hasWarehouse, placeFields, readProductFields } from './snapshot';

export interface LiveSnapshotState {
  hydrate: 'loading' | 'failed' | 'ready';
  snapshot: StockloomSnapshot;
  /** While it loads, and where a list asked to begin with them: the first products by name. */
  firstRows?: FirstRows;
}

export type FirstRows = Pick<StockloomSnapshot, 'products' | 'locations' | 'balances'>;

/** More than a tall window shows. */
const FIRST_ROWS = 40;

/** What has to be read anew. `stock` names products. */
interface Stale {
  catalog: boolean;
  stock: Set<string> | 'all';
}

const CATALOG_TABLES = ['products', 'store_products', 'product_uom_stacks', 'global_units'];
const PLACE_TABLES = ['inventory_locations', 'location_assignments', 'store_settings'];

/**
 * A snapshot that keeps up with the device's data by reading only what changed, and only while it is in front. It never
 * waits for the server, whose warehouses and suppliers are worked in when they come.
 */
export function createLiveSnapshot(contextNow: () => LiveCommandDeps) {
  const { storeId } = contextNow();
  const state = createStore<LiveSnapshotState>(() => ({
    hydrate: 'loading',
    snapshot: { ...EMPTY_SNAPSHOT, storeId },
  }));
  let stale: Stale | null = { catalog: true, stock: 'all' };
  let isInFront = false;
  let beginsWithFirstRows = false;
  let needsRecords = false;
  let reading = Promise.resolve();
  let ledger: ReadRecords | undefined;
  let listedWarehouses: Warehouse[] | null = null;
  let asks = 0;

  function markStale({ catalog = false, stock = [] }: { catalog?: boolean; stock?: Iterable<string> | 'all' }) {
    const before = stale?.stock ?? [];
    stale = {
      catalog: catalog || stale?.catalog === true,
      stock: stock === 'all' || before === 'all' ? 'all' : new Set([...before, ...stock]),
    };
  }

  /** Resolves once the snapshot holds whatever was announced before the call. Never fails. */
  function catchUp(): Promise<void> {
    reading = reading.then(async () => {
      const wanted = stale;
      if (!wanted) return;
      stale = null;
      try {
        if (beginsWithFirstRows && state.getState().hydrate === 'loading') {
          state.setState({ firstRows: await readFirstRows(contextNow()) });
        }
        const changes = await aheadOfSlices(() => readChanges(wanted));
        state.setState(({ snapshot }) => ({
          hydrate: 'ready',
          firstRows: undefined,
          snapshot: { ...snapshot, ...changes },
        }));
      } catch (error) {
        console.warn('[Stockloom] snapshot load failed', error);
        markStale(wanted);
        state.setState({ hydrate: 'failed', firstRows: undefined });
      }
    });
    return reading;
  }

  async function readChanges({ catalog, stock }: Stale): Promise<Partial<StockloomSnapshot>> {
    const context = contextNow();
    const { storeId, actorUserId, actorName } = context;
    const shown = state.getState().snapshot;
    const { merchantId, places } = await readPlaces(context);
    const locations = narrowToOutlet(places, merchantId, listedWarehouses);
    const arePlacesNew = JSON.stringify(locations) !== JSON.stringify(shown.locations);
    const arePlacesOthers = String(locations.map(({ id }) => id)) !== String(shown.locations.map(({ id }) => id));
    const moved = stock === 'all' || arePlacesOthers ? undefined : [...stock];
    // A product that isn't listed here belongs to the outlet for as long as it has stock.
    const isCatalogNew = catalog || moved?.some((id) => !shown.productsById.has(id));
    const isStockNew = moved?.length !== 0;
    const [products, balances, records] = await Promise.all([
      isCatalogNew && readProductFields(storeId),
      isStockNew && readBalances(storeId, locations, moved),
      needsRecords && (isStockNew || !shown.records) && readRecords(storeId),
    ]);
    return {
      storeId,
      merchantId,
      actorUserId,
      actorName,
      ...(arePlacesNew && placeFields(locations)),
      ...products,
      ...(balances && { balances: moved ? new Map([...shown.balances, ...balances]) : balances }),
      ...(records && { records }),
    };
  }

  async function readRecords(storeId: string) {
    ledger = await readStockRecords(storeId, ledger);
    return ledger.records;
  }

  async function askServer(): Promise<void> {
    const ask = ++asks;
    const context = contextNow();
    const takeSuppliers = async () => {
      const change = (changes: Partial<StockloomSnapshot>) =>
        state.setState(({ snapshot }) => ({ snapshot: { ...snapshot, ...changes } }));
      const isKnown = () => state.getState().snapshot.supplierReading === 'ready';
      if (!isKnown()) change({ supplierReading: 'loading' });
      const suppliers = await askSuppliers(context);
      if (ask !== asks) return;
      if (suppliers) change({ suppliers, supplierReading: 'ready' });
      else if (!isKnown()) change({ supplierReading: 'failed' });
    };
    const takeWarehouses = async () => {
      const listed = hasWarehouse((await readPlaces(context)).places) ? await askOutletWarehouses(context) : null;
      if (ask !== asks) return;
      listedWarehouses = listed;
      markStale({});
      await catchUp();
    };
    await Promise.allSettled([takeSuppliers(), takeWarehouses()]);
  }

  function noteEvent({ source, tables, productIds }: LocalDataEvent): void {
    const touches = (names: readonly string[]) => tables.some((table) => names.includes(table));
    if (source === 'bootstrap') {
      ledger = undefined;
      markStale({ catalog: true, stock: 'all' });
    }
    if (touches(CATALOG_TABLES)) markStale({ catalog: true });
    if (touches(PLACE_TABLES)) markStale({ stock: 'all' });
    if (touches(STOCK_TABLES)) markStale({ stock: productIds?.length ? productIds : 'all' });
    // The server's answer leaves out a warehouse that was opened since.
    if (isInFront) void (touches(PLACE_TABLES) ? reload() : catchUp());
  }

  /** Reads the places and whatever is stale, and asks the server again without waiting for it. */
  function reload(): Promise<void> {
    markStale({});
    void askServer();
    return catchUp();
  }

  return {
    state,
    catchUp,
    /** Listens until the function that it returns is called. */
    follow: () => localDataEvents.subscribe(noteEvent),
    beginWithFirstRows(): void {
      beginsWithFirstRows = true;
    },
    /** Most screens do without them. */
    readRecords(): void {
      if (needsRecords) return;
      needsRecords = true;
      markStale({});
      if (isInFront) void catchUp();
    },
    setInFront(next: boolean): void {
      isInFront = next;
    },
    reload,
  };
}

async function readFirstRows(context: LiveCommandDeps): Promise<FirstRows> {
  const [{ places }, products] = await Promise.all([readPlaces(context), readProducts(context.storeId, FIRST_ROWS)]);
  const ids = products.map(({ id }) => id);
  return { products, locations: places, balances: await readBalances(context.storeId, places, ids) };
}
