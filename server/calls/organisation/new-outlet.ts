/*
 * Adds an outlet to an organisation, or changes the one that an earlier try with the same key
 * made. The request is checked for role and its columns are read first, then one store change
 * opens or updates the outlet, fills its list and links its warehouses. Because the call can be
 * repeated with other choices, `fillShelves` and `chooseWarehouses` replace what is there rather
 * than add to it. They work on the outlet's row, so it has to be written before they run.
 */
import { randomUUID } from 'node:crypto';
import { timeZoneOf } from '../../../src/lib/countries/time-zones';
import { stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { atMerchant, ownRow, roleInMerchant, signedIn } from '../../auth/access';
import { hasMadeAccount } from '../../auth/organisation-members';
import {
  addCatalog,
  catalogsOf,
  firstCatalogOf,
  outletsOfMerchant,
  outletsWithCatalog,
} from '../../books/catalog/catalogs';
import { giveCatalog, listedAt, setListed } from '../../books/catalog/listings';
import { freeStoreCode, joinTeam, openOutlet } from '../../books/outlets';
import { setServedOutlets } from '../../books/stock/serving';
import type { StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict, forbidden, notFound } from '../../http/errors';
import {
  type Input,
  oneOf,
  optionalNumber,
  optionalText,
  pickColumns,
  requiredName,
  requiredText,
  textList,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { checkCategory } from '../platform';
import { chooseServers } from './outlet-assets';
import { addWarehouse } from './warehouses';

/** One more outlet for an organisation: what it sells, and which warehouses it draws on, in the same call. */
export function newOutletCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.post('/stores/add-for-current-user', (call) => {
    const { body } = call;
    const { user } = signedIn(services, call);
    // Without `merchant_id` the first organisation that the user owns is taken, so an
    // administrator who owns none has to name one.
    const merchantId =
      optionalText(body, 'merchant_id') ?? store.all('merchants').find((row) => row.owner_user_id === user.id)?.id;
    // This path has no `:merchantId`, so a copy of the call carries it to the check.
    const { outlet: home } = atMerchant(
      services,
      { ...call, params: { merchantId: merchantId ?? '' } },
      'settings:update',
    );
    // The right to update settings isn't enough by itself: the user also needs a role in the
    // organisation.
    const role = roleInMerchant(store, user.id, home.merchant_id);
    if (!role) throw forbidden('Only the owner or an administrator can add an outlet.');
    const owner =
      role === 'owner' ? user : store.get('users', String(store.get('merchants', home.merchant_id)?.owner_user_id));
    if (!owner) throw notFound('This organisation has no owner.');

    const columns = readOutlet(store, home, body);
    const key = optionalText(body, 'idempotency_key');
    // The same organisation, user and key always give the same id, which is how a repeat finds its
    // outlet. Without a key each call makes a new one.
    const id = key ? stableUuidFromSeed(`new-outlet:${home.merchant_id}:${user.id}:${key}`) : randomUUID();
    return store.change({ userId: user.id }, (write) => {
      // The answer got lost, and somebody tries again, perhaps with other choices: they hold for the outlet that was made.
      if (store.get('stores', id)) {
        // The settings hold money and time zone too, so both rows change together. `columns` has
        // no `store_code`, so the outlet keeps its code even if the country changes.
        const { currency_code, timezone } = columns;
        write.put('stores', { id, ...columns });
        write.put('store_settings', { store_id: id, currency_code, timezone });
      } else {
        const named = { ...columns, id, store_code: freeStoreCode(store, columns.country_code) };
        // Its catalog follows: one that it had already would pass for one in its money.
        openOutlet(write, { columns: named, merchantId: home.merchant_id, catalogId: null, owner });
        // An administrator needs no job to set it up, and gets none by it.
        if (owner.id !== user.id) {
          const choosesPasscode = !hasMadeAccount(store, home.merchant_id, user.id);
          const administrator = { userId: user.id, role: 'team_member', orgRole: 'admin', choosesPasscode } as const;
          joinTeam(write, { ...administrator, storeId: id, invitedBy: user.id });
        }
      }
      // Read back inside the change, so the steps below see the row as it was just written.
      const outlet = ownRow(store, home, 'stores', id, 'outlet');
      fillShelves(write, store, outlet, body);
      chooseWarehouses(write, store, outlet, body);
      // Read once more, because `outlet` was fetched before its catalog was set.
      return { store: store.get('stores', id) };
    });
  });
}

/**
 * Runs before the change, so a bad field is refused with nothing written. The channel comes from
 * the named sibling, or from `home` without one, and the money falls back to that of `home`, not
 * that of the country.
 */
function readOutlet(store: Store, home: StoreRow, body: Input) {
  checkCategory(body);
  const siblingId = optionalText(body, 'inherit_channel_from_store_id');
  const sibling = siblingId ? ownRow(store, home, 'stores', siblingId, 'outlet') : home;
  const country_code = String(optionalText(body, 'countryCode') ?? home.country_code);
  // The sibling is looked at first, then the other outlets, since one in the same country already
  // has a time zone. For the first outlet in `NG` none is found, and `timeZoneOf` gives
  // `Africa/Lagos`.
  const inCountry = [sibling, ...outletsOfMerchant(store, home.merchant_id)].find(
    (outlet) => outlet.country_code === country_code,
  );
  return {
    name: requiredName(body, 'storeName', 255),
    phone: requiredText(body, 'storePhone'),
    country_code,
    currency_code: optionalText(body, 'currencyCode') ?? home.currency_code,
    tax_rate: optionalNumber(body, 'taxRate', { min: 0, max: 100 }) ?? 0,
    target: textList(body, 'target'),
    platform_channel_id: optionalText(body, 'platform_channel_id') ?? sibling.platform_channel_id ?? null,
    store_type_scope: optionalText(body, 'store_type_scope') ?? null,
    open_market_id: optionalText(body, 'open_market_id') ?? null,
    timezone: inCountry?.timezone ?? timeZoneOf(country_code) ?? home.timezone,
  };
}

/** Another outlet's list with its prices, an empty list on the shared catalog, or a catalog of its own. No stock. */
function fillShelves(write: Writer, store: Store, outlet: StoreRow, body: Input): void {
  if (oneOf(body, 'catalog_strategy', ['share_pick', 'new_catalog']) === 'new_catalog') {
    const name = requiredText(body, 'new_catalog_name');
    return void giveCatalog(write, store, outlet, ownCatalog(write, store, outlet, name));
  }
  const sourceId = optionalText(body, 'copy_listings_from_store_id');
  const source = sourceId ? ownRow(store, outlet, 'stores', sourceId, 'outlet') : undefined;
  // A source brings its own catalog along. Otherwise `firstCatalogOf` picks one for this outlet.
  const catalog_id = source?.catalog_id ?? firstCatalogOf(write, store, outlet.merchant_id, outlet);
  // Without a source the mode is `manual`, so the list starts empty instead of taking in the whole
  // catalog.
  const mode = source?.catalog_listing_mode === 'auto_all' ? 'auto_all' : 'manual';
  write.put('stores', { id: outlet.id, catalog_id, catalog_listing_mode: mode });
  const wanted = new Set(source ? listedAt(store, source.id) : []);
  // Takes off what an earlier try listed: if that was a and b, and the source now has b and c,
  // then a goes off and b and c are listed.
  const unwanted = listedAt(store, outlet.id).filter((id) => !wanted.has(id));
  setListed(write, store, { storeId: outlet.id, isListed: false }, unwanted);
  setListed(write, store, { storeId: outlet.id, isListed: true }, [...wanted]);
  copyPrices(write, store, source?.id, outlet.id);
}

/**
 * `store_id` and `deleted_at` aren't among them, as `copyPrices` sets both for the new outlet.
 */
const PRICE_COLUMNS = ['product_id', 'uom_id', 'is_active', 'pos_enabled', 'marketplace_enabled', 'sell_price_cents'];

function copyPrices(write: Writer, store: Store, from: string | undefined, to: string): void {
  const optionsOf = (storeId: string) =>
    store.ofOutlet('store_product_sell_options', storeId).filter((row) => !row.deleted_at);
  const deleted_at = store.now().toISOString();
  // The outlet's own prices are all marked deleted first, and then the source's are written. An
  // option that both have shares its key, so the second write brings it back; in the other order
  // it would end up deleted. Without a source the prices are only cleared.
  for (const own of optionsOf(to)) write.put('store_product_sell_options', { ...own, deleted_at });
  for (const option of from ? optionsOf(from) : []) {
    write.put('store_product_sell_options', { ...pickColumns(option, PRICE_COLUMNS), store_id: to, deleted_at: null });
  }
}

function ownCatalog(write: Writer, store: Store, outlet: StoreRow, name: string): string {
  // Names are compared without outer spaces and case, so ` Kiosk Goods ` is the same as `kiosk
  // goods`.
  const plain = (text: unknown) => String(text).trim().toLowerCase();
  const known = catalogsOf(store, outlet.merchant_id).find((row) => plain(row.name) === plain(name));
  // `every` is also true for a catalog that no outlet uses, so the next line checks as well that
  // this outlet has it. Only a repeat of the same request passes both, and it gets its catalog
  // back instead of a second one.
  const isOwn = known && outletsWithCatalog(store, known.id).every(({ id }) => id === outlet.id);
  if (known && !(isOwn && outlet.catalog_id === known.id))
    throw conflict(`There is a catalog called ${known.name} already.`, { code: 'NAME_EXISTS' });
  return String((known ?? addCatalog(write, { merchantId: outlet.merchant_id, name })).id);
}

function chooseWarehouses(write: Writer, store: Store, outlet: StoreRow, body: Input): void {
  const name = optionalText(body, 'new_warehouse_name');
  if (!name) {
    chooseServers(store, outlet, 'warehouse', textList(body, 'warehouse_ids'));
    return;
  }
  const { warehouse, isNew } = addWarehouse(write, store, outlet.merchant_id, { name });
  const id = String(warehouse.id);
  // A new warehouse starts out serving this outlet alone. One that was there already keeps the
  // outlets it serves.
  if (isNew) setServedOutlets(store, 'warehouse', id, [outlet.id]);
  // With a new name given, this is the outlet's only warehouse, and `warehouse_ids` isn't read.
  chooseServers(store, outlet, 'warehouse', [id]);
}
