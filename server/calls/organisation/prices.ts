/*
 * Reads and saves the prices of many catalog units in one request. The GET hands out a snapshot
 * token for each unit, and the PUT takes it back as expected_token, which is how a price changed
 * in between is noticed. Each row sent is judged by itself and gets its own status, so a conflict
 * on one leaves the others to be saved. Costs are settled after all rows, and only then are the
 * open price corrections of saved products closed. A last route makes outlets drop their own
 * prices again, and there a single refusal stops the whole batch.
 */
import { groupBy } from '../../../src/lib/values/group-by';
import { atMerchant, findOwnRow, outletsOpenTo, ownRow } from '../../auth/access';
import { currencyOfCatalog } from '../../books/catalog/catalogs';
import { booksPricing } from '../../books/catalog/price-books';
import { setOutletUnit } from '../../books/catalog/products';
import {
  letCostsFollow,
  publicPriceOf,
  readSoldUnits,
  unitCostsOf,
  unitsSold,
  unitTokenOf,
  volumePricesOf,
} from '../../books/catalog/unit-prices';
import type { Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest, forbidden, HttpError } from '../../http/errors';
import { type Input, inputList, optionalCents, optionalText, requiredText } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * Counts different products, not rows: 200 products with three units each may send 600 rows.
 */
const MOST_PRODUCTS = 200;
/**
 * The upper end is the largest signed 32-bit integer.
 */
const MOST_CENTS = { min: 0, max: 2_147_483_647 };

/** Many catalog prices at once: what each unit costs now, and the new ones. */
export function priceUpdateCalls(routes: Router, services: Services): void {
  const { store } = services;
  const path = '/merchants/:merchantId/catalog/price-update';

  routes.get(path, (call) => {
    const { outlet } = atMerchant(services, call, 'products:update');
    // Repeated and empty ids fall away before the cap is checked: "a,b,,a" asks for two products.
    // Without the parameter the list is empty.
    const ids = [...new Set(call.query.get('product_ids')?.split(',').filter(Boolean) ?? [])];
    if (ids.length > MOST_PRODUCTS) throw tooMany();
    const catalogId = call.query.get('catalog_id');
    // With a catalog_id, a product of another catalog is answered as undefined, the same as one
    // that isn't found.
    const { units, deferred_product_ids } = readSoldUnits(store, ids, (id) => {
      const product = findOwnRow(store, outlet, 'products', id);
      return catalogId && product?.catalog_id !== catalogId ? undefined : product;
    });
    return {
      rows: units.map(({ product, unit, facts, outlet_prices }) => ({
        ...facts,
        sell_price_cents: publicPriceOf(product, unit),
        buy_cost_cents: unit.buy_cost_cents ?? null,
        product_cost_cents: product.cost_cents ?? null,
        ...volumePricesOf(store, product, unit),
        outlet_prices,
        price_books: booksPricing(store, product, unit),
        snapshot_token: unitTokenOf(product, unit),
      })),
      deferred_product_ids,
    };
  });

  /** Until somebody has saved a price of the product. */
  const openCorrections = (merchantId: string): Row[] =>
    store.having('price_corrections', 'merchant_id', merchantId).filter((row) => !row.deleted_at);

  routes.get('/merchants/:merchantId/price-corrections', (call) => {
    const { outlet } = atMerchant(services, call, 'products:update');
    // A correction yields no entry when its product is deleted or its unit is no longer sold,
    // since there is no current price to set beside the old one.
    return {
      corrections: openCorrections(outlet.merchant_id).flatMap((row) => {
        const product = store.get('products', String(row.product_id));
        const unit =
          product && !product.deleted_at && unitsSold(store, product).find((one) => one.uom_id === row.uom_id);
        return unit
          ? [
              {
                product_id: product.id,
                product_name: product.name,
                unit_name: store.get('global_units', String(unit.uom_id))?.name ?? null,
                unit_price_cents: publicPriceOf(product, unit),
                old_price_cents: row.old_price_cents,
                kind: row.kind,
                store_name: store.get('stores', String(row.outlet_id))?.name ?? null,
                status: row.status,
                currency_code: currencyOfCatalog(store, row.merchant_id, product.catalog_id),
              },
            ]
          : [];
      }),
    };
  });

  routes.put(path, (call) => {
    const { outlet, user } = atMerchant(services, call, 'products:update');
    const sent = inputList(call.body, 'rows');
    if (new Set(sent.map((row) => row.product_id)).size > MOST_PRODUCTS) throw tooMany();
    // Only rows that type a cost take part in the cost step; a missing or null cost leaves its
    // product out of it.
    const withCosts = groupBy(
      sent.filter((row) => row.buy_cost_cents != null),
      (row) => row.product_id,
    );
    return store.change({ userId: user.id }, (write) => {
      // Must run before savePrice: "before" holds the costs as they stood, and after the writes
      // they could no longer be read. Products that aren't found drop out here and get their error
      // from savePrice.
      const costs = [...withCosts].flatMap(([id, rows]) => {
        const product = findOwnRow(store, outlet, 'products', id);
        return product ? [{ id, before: unitCostsOf(store, product), typed: rows.map((row) => row.uom_id) }] : [];
      });
      // The product is looked up anew for each row, because an earlier row for its base unit may
      // just have changed it. Results keep the order in which the rows were sent.
      const results = sent.map((row) => ({
        product_id: row.product_id,
        uom_id: row.uom_id,
        ...savePrice(write, findOwnRow(store, outlet, 'products', row.product_id), row),
      }));
      const unitCosts = new Map<unknown, { unit_costs: object[] }>();
      // Runs once per product, after all its rows, with the units whose cost was typed. The
      // product is then read again so that the answer carries the costs after this step.
      for (const { id, ...change } of costs) {
        letCostsFollow(write, store, id, change);
        const product = findOwnRow(store, outlet, 'products', id);
        const now = product ? unitCostsOf(store, product) : [];
        unitCosts.set(id, { unit_costs: now.map(({ id: uom_id, cents }) => ({ uom_id, cents })) });
      }
      // An unchanged price closes no correction. One saved unit closes all open corrections of its
      // product, whichever unit they name.
      const priced = new Set(results.filter(({ status }) => status === 'saved').map(({ product_id }) => product_id));
      for (const { id, product_id } of openCorrections(outlet.merchant_id)) {
        if (priced.has(product_id)) write.put('price_corrections', { id, deleted_at: store.now().toISOString() });
      }
      // Every row of a product carries the same unit_costs; a product without typed costs has no
      // entry in the map, and spreading undefined adds nothing.
      return { results: results.map((result) => ({ ...result, ...unitCosts.get(result.product_id) })) };
    });
  });

  routes.post('/merchants/:merchantId/catalog/follow-prices', (call) => {
    const { outlet: home, user } = atMerchant(services, call, 'products:update');
    const allowed = outletsOpenTo(services, call, home.merchant_id, 'products:update');
    const units = inputList(call.body, 'units').map((sent) => ({
      store_id: requiredText(sent, 'store_id'),
      product_id: String(ownRow(store, home, 'products', sent.product_id, 'product').id),
      uom_id: requiredText(sent, 'uom_id'),
    }));
    // Checked for all units before the first write, so one outlet where the caller may not change
    // prices refuses the request as a whole.
    const closed = units.find(({ store_id }) => !allowed.some(({ id }) => id === store_id));
    if (closed) {
      const outlet = store.get('stores', closed.store_id);
      // The name is told only for an outlet of the caller's own merchant.
      const name = outlet?.merchant_id === home.merchant_id ? outlet.name : 'That outlet';
      throw forbidden(`${name} keeps its price: you may not change prices there.`, { permission: 'products:update' });
    }
    store.change({ userId: user.id }, (write) => {
      // Null, not 0, is what clears an outlet's price: 0 would be a price of its own.
      for (const unit of units) setOutletUnit(write, store, unit, { sell_price_cents: null });
    });
    return {};
  });

  // Answers a status instead of throwing for the cases it expects, so that the caller's loop goes
  // on to the next row. The price and token in "now" are taken before any write, which lets a
  // conflict show what stands there at present.
  function savePrice(write: Writer, product: Row | undefined, sent: Input) {
    const unit = product && !product.deleted_at && unitsSold(store, product).find((row) => row.uom_id === sent.uom_id);
    if (!unit) return { status: 'error', error: 'This unit is no longer sold.' };
    const prices = readPrices(sent);
    if ('error' in prices) return { status: 'error', error: prices.error };
    const { sell_price_cents: price, buy_cost_cents: cost } = prices;
    const now = { current_cents: publicPriceOf(product, unit), snapshot_token: unitTokenOf(product, unit) };
    const expected = optionalText(sent, 'expected_token');
    const isStale = expected !== undefined && expected !== now.snapshot_token;
    // A field that wasn't sent counts as matching. Example: 1000 is raised to 1100 and the same
    // row comes again with the old token. The token is stale but 1100 already stands, so the
    // answer is "saved", not "conflict". With the current token, or none, it is "unchanged".
    const isSaved =
      (price === undefined || price === now.current_cents) && (cost === undefined || cost === unit.buy_cost_cents);
    // The first answer may have been lost. A conflict now would have somebody apply their rise of 10 % twice.
    if (isSaved) return { status: isStale ? 'saved' : 'unchanged', ...now };
    if (isStale) return { status: 'conflict', error: 'This price was changed elsewhere.', ...now };
    // A unit without an id has no stack row to update, so for it only the product below can take
    // the price.
    if (unit.id) write.put('product_uom_stacks', { id: unit.id, ...prices });
    // Tills read the base unit's price and cost from the product too.
    const saved =
      unit.uom_id === product.base_uom_id
        ? write.put('products', {
            id: product.id,
            ...(price !== undefined && { price_cents: price }),
            ...(cost !== undefined && { cost_cents: cost }),
          })
        : product;
    // Read again after both writes, because the new token has to describe the saved state; the
    // next edit sends it back as expected_token.
    const unitNow = unitsSold(store, saved).find((row) => row.uom_id === unit.uom_id) ?? unit;
    return {
      status: 'saved',
      current_cents: publicPriceOf(saved, unitNow),
      snapshot_token: unitTokenOf(saved, unitNow),
    };
  }
}

/**
 * Builds the error without throwing it; the callers throw.
 */
const tooMany = () =>
  badRequest(`Ask for at most ${MOST_PRODUCTS} products per request.`, { code: 'ROW_CAP_EXCEEDED' });

/** One wrong price fails its own row, not the batch. */
function readPrices(sent: Input): { sell_price_cents?: number; buy_cost_cents?: number } | { error: string } {
  // Only an HttpError becomes the row's message. Anything else is thrown on and ends the request.
  try {
    const price = optionalCents(sent, 'sell_price_cents', MOST_CENTS);
    const cost = optionalCents(sent, 'buy_cost_cents', MOST_CENTS);
    return {
      ...(price !== undefined && { sell_price_cents: price }),
      ...(cost !== undefined && { buy_cost_cents: cost }),
    };
  } catch (error) {
    if (error instanceof HttpError) return { error: error.body.error };
    throw error;
  }
}
