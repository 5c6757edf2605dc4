/*
 * Serves the calls by which a user lists, opens, joins, reads and edits outlets, seeds or clears
 * their sample product, and sees the merchants they belong to. Apart from the country list, a
 * handler first settles who is calling, by sign-in, membership or a named permission. It then
 * checks the body and does its writes in one store.change under that user's id. A new outlet needs
 * a merchant and a catalog before it can be opened, so organisationOf runs ahead of openOutlet in
 * the same change. The helpers at the end turn stored settings and warehouse rows into the answers
 * and columns the handlers need.
 */
import { randomUUID } from 'node:crypto';
import { activePlacesOf, asMember, atNamedOutlet, roleInMerchant, signedIn } from '../../auth/access';
import { checkPasscode, setPasscode } from '../../auth/credentials';
import { hiredBy, isStrangerTo } from '../../auth/organisation-members';
import { onlyAdministers } from '../../auth/roles';
import { outletCard } from '../../auth/sessions';
import { firstCatalogOf } from '../../books/catalog/catalogs';
import { booksMoved } from '../../books/catalog/price-books';
import { clearSamples, pieceIdOf } from '../../books/catalog/samples';
import { freeStoreCode, joinWithoutJob, openOutlet } from '../../books/outlets';
import { servesOutlet } from '../../books/stock/serving';
import { moveStock } from '../../books/stock/stock';
import type { MemberRow, Row, StoreRow, UserRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { switchTaxes } from '../../fiscal/set-up';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import {
  asInput,
  type Input,
  oneOf,
  optionalFlag,
  optionalText,
  pickColumns,
  requiredName,
  requiredText,
  sixDigits,
} from '../../http/input';
import type { Router } from '../../http/router';
import { storefrontUrl } from '../../http/storefront-page';
import type { Services } from '../../services';
import { checkCategory } from '../platform';
import { COUNTRIES } from './countries';

/**
 * What a new outlet takes from the request. Merchant and catalog ids are left out on purpose:
 * organisationOf supplies them, so a body can't place an outlet in somebody else's organisation.
 */
const OUTLET_COLUMNS = [
  'name',
  'store_code',
  'currency_code',
  'country_code',
  'address_line1',
  'address_line2',
  'phone',
  'city',
  'state_province',
  'postal_code',
  'email',
  'tax_rate',
  'timezone',
  'latitude',
  'longitude',
  'town_area',
  'location_captured_at',
  'target',
  'store_type',
  'store_category',
  'store_type_scope',
] as const;

/**
 * What the profile call copies straight from the body. Visibility, warehouse fulfilment and taxes
 * are absent because each has its own check or side effect in the handler; adding them here would
 * bypass that.
 */
const PROFILE_COLUMNS = [
  'name',
  'phone',
  'email',
  'address_line1',
  'city',
  'platform_channel_id',
  'store_type_scope',
  'open_market_id',
  'logo_url',
  'banner_image_url',
  'placeholder_image_url',
] as const;

/** Outlets: those a user works in, new ones, and their own record. */
export function outletCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/settings/countries', () => COUNTRIES);

  routes.get('/settings/stores', (call) => {
    const { user } = signedIn(services, call);
    // A membership whose outlet row is missing yields an empty array, which flatMap drops.
    return activePlacesOf(store, user.id).flatMap(listed);
  });

  routes.post('/settings/store-codes', (call) => {
    signedIn(services, call);
    // The code is only offered, as nothing is written here. Another outlet may take it in the
    // meantime, so opening an outlet checks it again.
    return { store_code: freeStoreCode(store, optionalText(call.body, 'country_code') ?? 'GH') };
  });

  routes.post('/settings/stores', (call) => {
    const { user } = signedIn(services, call);
    const columns = pickColumns(call.body, OUTLET_COLUMNS);
    // Called for its refusal alone. The name also becomes the merchant's name when this is the
    // user's first outlet.
    requiredText(call.body, 'name');
    // Upper case here and in the join call makes "gh12" and "GH12" the same code; the comparisons
    // themselves are exact.
    const code = requiredText(call.body, 'store_code').toUpperCase();
    // Looks through the outlets of every merchant, because joining finds an outlet by its code
    // alone.
    if (store.all('stores').some((row) => row.store_code === code)) {
      throw conflict('This store code is taken.', { errors: { store_code: 'taken' } });
    }
    return store.change({ userId: user.id }, (write) => {
      const { merchantId, catalogId } = organisationOf(write, user, columns);
      // The code comes after the spread so that the upper-case form replaces the one picked from
      // the body as typed.
      return openOutlet(write, { columns: { ...columns, store_code: code }, merchantId, catalogId, owner: user }).store;
    });
  });

  routes.get('/stores/:storeId', (call) => {
    const { outlet, member } = asMember(services, call, String(call.params.storeId));
    const tax_included = collectsTaxes(store, outlet);
    // The computed tax_included follows the spread and so hides the outlet's own column, which is
    // just one input to the answer.
    return { ...outlet, tax_included, role: member.role, storefront_url: storefrontUrl(call.request, outlet) };
  });

  routes.put('/stores/:storeId/profile', (call) => {
    const { outlet, user, member } = atNamedOutlet(services, call, 'settings:update');
    const { body } = call;
    checkCategory(body);
    if (body.name !== undefined) requiredName(body, 'name', 255);
    // An outlet that has none yet may go on without one; a trading one would close its tills.
    if (body.phone !== undefined && outlet.phone && !optionalText(body, 'phone'))
      throw badRequest('Enter a contact phone number for this outlet.', { errors: { phone: 'required' } });
    // Only what the body names gets a key. Spreading false adds nothing, so a missing
    // marketplace_visibility stays out of the write and out of the owner check below.
    const changes = {
      ...pickColumns(body, PROFILE_COLUMNS),
      ...fulfilmentOf(store, outlet, body),
      ...(body.marketplace_visibility !== undefined && {
        marketplace_visibility: oneOf(body, 'marketplace_visibility', ['public', 'hidden']),
      }),
    };
    // Tests for the key, not for a difference: somebody who isn't the owner is refused even when
    // sending the value the outlet already has.
    if ('marketplace_visibility' in changes && member.role !== 'owner')
      throw forbidden('Only the owner changes who sees this outlet.');
    const changed = store.change({ userId: user.id }, (write) => {
      const taxed = optionalFlag(body, 'tax_included');
      // Taxes go through switchTaxes rather than the column list, within the same change as the
      // profile. Without the flag in the body they stay untouched.
      if (taxed !== undefined) switchTaxes(write, store, outlet.id, taxed);
      return write.put('stores', { id: outlet.id, ...changes });
    });
    // Built from the changed row, so the address reflects what was just saved.
    return { store: { ...changed, storefront_url: storefrontUrl(call.request, changed) } };
  });

  // Whoever knows the code joins without a job; the owner gives them one.
  routes.post('/stores/join', (call) => {
    const { user } = signedIn(services, call);
    const code = requiredText(call.body, 'storeCode').toUpperCase();
    const passcode = sixDigits(call.body, 'passcode');
    const outlet = store.all('stores').find((row) => row.store_code === code);
    if (!outlet) throw notFound('There is no outlet with this code.');
    // Finds a membership in any state, and refuseEarlierMember throws for each of them. Past this
    // point the user has no membership row at this outlet.
    const earlier = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === user.id);
    if (earlier) refuseEarlierMember(earlier);
    // The passcode belongs to the user, not to the outlet. Whoever has one must enter it; for
    // anybody else, the six digits sent here become theirs inside the change below.
    if (store.get('user_passcodes', user.id)) checkPasscode(services, user, passcode);
    const membership = store.change({ userId: user.id }, (write) => {
      if (!store.get('user_passcodes', user.id)) setPasscode(write, services, user.id, passcode, user.id);
      return joinWithoutJob(write, store, outlet.id, user.id);
    });
    return { store: { ...outletCard(outlet), store_code: outlet.store_code }, membership };
  });

  routes.post('/stores/:storeId/sample-data', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'products:create');
    // Counted across the merchant, not the outlet: a live sample seeded from one outlet makes the
    // call return 0 in its sister outlets too. Samples with deleted_at set don't count.
    if (store.all('products').some((row) => row.merchant_id === outlet.merchant_id && row.is_demo && !row.deleted_at)) {
      return { count: 0 };
    }
    store.change({ userId: user.id }, (write) => {
      // The product comes first because the listing and the stock movement below both carry its
      // id. It sells at 1000 cents, that is 10.00.
      const product = write.put('products', {
        id: randomUUID(),
        store_id: outlet.id,
        merchant_id: outlet.merchant_id,
        catalog_id: outlet.catalog_id ?? null,
        name: 'Sample product',
        base_uom_id: pieceIdOf(store),
        price_cents: 1000,
        // Its stock is there for a first sale: it is worth nothing, and nobody has to order more.
        cost_cents: 0,
        low_stock_threshold: 0,
        is_active: true,
        is_demo: true,
      });
      const productId = String(product.id);
      const demo_data_seeded_at = services.now().toISOString();
      write.derive('store_settings', { store_id: outlet.id, demo_data_seeded_at, demo_data_cleared: 0 });
      write.put('store_products', { store_id: outlet.id, product_id: productId, is_active: true });
      const reference = { type: 'opening', id: randomUUID() };
      // Ten pieces arrive as a "received" movement. It goes through moveStock with a reference of
      // its own, as no other document stands behind an opening stock.
      moveStock(write, store, {
        id: randomUUID(),
        storeId: outlet.id,
        productId,
        change: 10,
        type: 'received',
        reference,
      });
    });
    return { count: 1 };
  });

  routes.delete('/stores/:storeId/sample-data', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'products:delete');
    store.change({ userId: user.id }, (write) => clearSamples(write, store, outlet.id));
    return { ok: true };
  });

  routes.get('/merchants/mine', (call) => {
    const { user } = signedIn(services, call);
    const merchants = store.all('merchants').flatMap((merchant) => {
      const isOwner = merchant.owner_user_id === user.id;
      // Somebody who was hired and has no shop yet waits in the organisation.
      const waits = isStrangerTo(store, merchant.id, user.id) ? undefined : hiredBy(store, merchant.id, user.id);
      // A role held in the merchant wins over the one a person was hired for. With neither, the
      // merchant is left out of the list.
      const role = roleInMerchant(store, user.id, merchant.id) ?? waits?.role_key;
      return role ? [{ ...merchant, is_owner: isOwner, member_role_key: role }] : [];
    });
    return { merchants };
  });

  // Gives one entry or none, as an array for flatMap. Somebody who only administers gets the role
  // "admin" and a null membership_id, so there is no membership for a device to keep.
  function listed(member: MemberRow): object[] {
    const outlet = store.get('stores', member.store_id);
    if (!outlet) return [];
    // A device keeps the memberships of this list for signing in offline, and "admin" is no job there.
    const isAdministrator = onlyAdministers(member);
    return [
      {
        id: outlet.id,
        name: outlet.name,
        role: isAdministrator ? 'admin' : member.role,
        org_role: member.org_role ?? null,
        membership_id: isAdministrator ? null : member.id,
        store_code: outlet.store_code,
        logo_url: outlet.logo_url ?? null,
        permissions: member.permissions ?? {},
        phone: outlet.phone ?? null,
        hasDuplicatePhone: false,
        merchant_id: outlet.merchant_id,
        platform_channel_id: outlet.platform_channel_id ?? null,
        // Only what nobody chose is a default, and this server sets none by itself.
        platform_channel_source: outlet.platform_channel_id ? 'store' : null,
        target: outlet.target ?? ['b2c'],
        currency_code: outlet.currency_code,
        country_code: outlet.country_code,
        timezone: outlet.timezone ?? null,
      },
    ];
  }

  /** A first outlet brings its organisation with it. */
  function organisationOf(write: Writer, user: UserRow, outlet: Row): { merchantId: string; catalogId: string } {
    // Reuses the first merchant this user owns, so a second outlet lands in the same organisation.
    // Otherwise one is made, named after the outlet; any account kind but "personal" makes it a
    // business.
    const merchant =
      store.all('merchants').find((row) => row.owner_user_id === user.id) ??
      write.put('merchants', {
        id: randomUUID(),
        name: String(outlet.name),
        owner_user_id: user.id,
        entity_type: user.account_kind === 'personal' ? 'individual' : 'business',
        status: 'active',
        metadata: booksMoved(services.now()),
      });
    return { merchantId: merchant.id, catalogId: firstCatalogOf(write, store, merchant.id, outlet) };
  }
}

/** By the rule of the tills, whose settings say "no" until somebody switches taxes on. */
function collectsTaxes(store: Store, outlet: StoreRow): boolean {
  const made = store.get('store_settings', outlet.id)?.tax_configuration;
  // With no tax settings made, both flags count as an explicit false, and the answer is false
  // whatever the outlet's column says.
  const { taxes_enabled, tax_included } = made ? asInput(made) : { taxes_enabled: false, tax_included: false };
  // One true is enough: taxes_enabled false with tax_included true still collects.
  if (taxes_enabled === true || tax_included === true) return true;
  // Reached with no true among the flags. A single false settles it as no; if both are unset in
  // existing settings, the outlet's column decides, and there anything but false means yes.
  return taxes_enabled !== false && tax_included !== false && outlet.tax_included !== false;
}

/** Online orders taken from a warehouse always name it: the one asked for, the one from before, or the next best. */
function fulfilmentOf(store: Store, outlet: StoreRow, body: Input): Row {
  const fromWarehouse = optionalFlag(body, 'fulfill_from_warehouse');
  // Nothing was asked, so no key reaches the write.
  if (fromWarehouse === undefined) return {};
  // The warehouse id isn't part of this change, and the search below tries the outlet's id first
  // when fulfilment is switched on again.
  if (!fromWarehouse) return { fulfill_from_warehouse: false };
  // Candidates belong to the outlet's merchant, aren't deleted and serve this outlet. A missing
  // is_active counts as active; only false excludes.
  const serving = store
    .having('inventory_locations', 'merchant_id', outlet.merchant_id)
    .filter((place) => place.location_type === 'warehouse' && place.is_active !== false && !place.deleted_at)
    .filter((place) => servesOutlet(store, 'warehouse', String(place.id), outlet.id));
  const asked = optionalText(body, 'fulfillment_warehouse_location_id');
  // A warehouse asked for is never swapped for another: if it isn't a candidate, the call fails.
  // Without a request, an outlet whose earlier warehouse was deactivated moves to the default one,
  // or to the first candidate if none is the default.
  const chosen = asked
    ? serving.find(({ id }) => id === asked)
    : (serving.find(({ id }) => id === outlet.fulfillment_warehouse_location_id) ??
      serving.find((place) => place.is_default) ??
      serving[0]);
  if (!chosen)
    throw conflict(asked ? 'This warehouse doesn’t serve the outlet.' : 'No warehouse serves this outlet yet.', {
      code: 'LOCATION_NOT_SERVED',
    });
  return { fulfill_from_warehouse: true, fulfillment_warehouse_location_id: chosen.id ?? null };
}

/**
 * Throws on both paths, which the return type "never" tells callers. A revoked or inactive member
 * gets a code that asks for a restore, anybody else ALREADY_MEMBER; both carry the member's id.
 */
export function refuseEarlierMember(member: MemberRow): never {
  if (member.status === 'revoked' || !member.is_active) {
    throw conflict('This person worked here before. Restore their access instead.', {
      code: 'MEMBERSHIP_RESTORE_REQUIRED',
      memberId: member.id,
    });
  }
  throw conflict('This person is on the team already.', { code: 'ALREADY_MEMBER', memberId: member.id });
}
