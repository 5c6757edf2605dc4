/*
 * Routes that preview, run, list and undo the emptying of an outlet's product list. Each route
 * first goes through atReset for the rights. Running a reset writes one product_resets row in the
 * same change as the unlisting, and that row carries what later calls need: the product ids taken
 * off, the catalog and listing mode from before, and the catalog the outlet was left on. The
 * repeat check, the history and the undo work from these rows, so a reset that is sent twice is
 * answered from the stored row instead of being run again.
 */
import { randomUUID } from 'node:crypto';
import { type AtOutlet, atOutletOfMerchant } from '../../auth/access';
import { isOrgAdmin } from '../../auth/roles';
import { addCatalog, catalogsOf, outletsWithCatalog } from '../../books/catalog/catalogs';
import { giveCatalog, listedAt, setListed } from '../../books/catalog/listings';
import type { Row, StoreRow } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { type Input, oneOf, optionalText, requiredText, textList } from '../../http/input';
import { queryInput } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const MODES = ['unlist_all', 'new_catalog'] as const;

/**
 * Makes names comparable: " tiny  SHOP " and "Tiny Shop" both become "tiny shop". A null becomes
 * the text "null", so two absent names count as equal.
 */
const plain = (text: unknown) => String(text).trim().replace(/\s+/g, ' ').toLowerCase();

/**
 * Clears what an outlet sells, at that outlet only: everything goes off its list, and with "new_catalog" it moves to a
 * new, empty catalog. A reset remembers what it took off, so the newest one can be undone.
 */
export function productResetCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // The right to update products is not enough here: the member must also be an owner, a manager
  // or an organisation admin.
  function atReset(call: Call): AtOutlet {
    const at = atOutletOfMerchant(services, call, 'products:update');
    if (!['owner', 'manager'].includes(at.member.role) && !isOrgAdmin(at.member))
      throw forbidden('Only the owner or a manager can reset an outlet’s products.');
    return at;
  }

  /** Oldest first. */
  const resetsOf = (outlet: StoreRow): Row[] => store.ofOutlet('product_resets', outlet.id);

  /** The newest that stands, for as long as the outlet is where the reset left it. */
  function undoable(outlet: StoreRow): Row | undefined {
    // Relies on the oldest-first order. Undone resets are passed over, so once a reset is undone
    // an earlier one can become undoable, provided the outlet is back on the catalog which that
    // one recorded. A missing catalog id and a null one count as the same.
    const last = resetsOf(outlet).findLast((reset) => !reset.undone_at);
    return last && (last.catalog_id ?? null) === (outlet.catalog_id ?? null) ? last : undefined;
  }

  // The name is null for "unlist_all", even if the caller sent one. The outlet travels along so
  // that the result can go straight into refuseTakenName and repeated.
  function readMode(outlet: StoreRow, input: Input) {
    const mode = oneOf(input, 'mode', MODES);
    return { mode, name: mode === 'new_catalog' ? requiredText(input, 'new_catalog_name') : null, outlet };
  }

  function refuseTakenName({ outlet, name }: ReturnType<typeof readMode>): void {
    // Without a name, plain gives "null", which would match a catalog called Null; the test of
    // name below prevents a refusal then.
    const namesake = catalogsOf(store, outlet.merchant_id).find((row) => plain(row.name) === plain(name));
    if (name && namesake)
      throw conflict(`There is a catalog called ${namesake.name} already.`, { code: 'NAME_EXISTS' });
  }

  /** The same reset once more, with nothing turned on since: its answer got lost. */
  function repeated({ outlet, mode, name }: ReturnType<typeof readMode>): Row | undefined {
    // All three must hold: same mode, same name, and an empty list at the outlet. As soon as one
    // product is listed again, the same request counts as a new reset.
    const last = undoable(outlet);
    const isSame = last?.mode === mode && plain(last.new_catalog_name) === plain(name);
    return isSame && listedAt(store, outlet.id).length === 0 ? last : undefined;
  }

  routes.get('/merchants/:merchantId/outlets/:outletId/product-resets/preview', (call) => {
    const { outlet } = atReset(call);
    const asked = readMode(outlet, queryInput(call));
    // After a first run the new catalog already bears the requested name, so a repeat must not be
    // refused for it.
    if (!repeated(asked)) refuseTakenName(asked);
    const sharing = outlet.catalog_id ? outletsWithCatalog(store, outlet.catalog_id) : [];
    return {
      mode: asked.mode,
      store_name: outlet.name,
      unlist_count: listedAt(store, outlet.id).length,
      other_outlets: sharing.filter(({ id }) => id !== outlet.id).map(({ id, name }) => ({ id, name })),
    };
  });

  // Shows the newest first, and names the one reset that the undo route would accept at this
  // moment.
  routes.get('/merchants/:merchantId/outlets/:outletId/product-resets', (call) => {
    const { outlet } = atReset(call);
    return {
      resets: resetsOf(outlet)
        .toReversed()
        .map(({ id, mode, new_catalog_name, unlisted_count, created_at, undone_at, restored_count }) => ({
          id,
          mode,
          new_catalog_name,
          unlisted_count,
          created_at,
          undone_at: undone_at ?? null,
          restored_count: restored_count ?? null,
        })),
      undoable_reset_id: undoable(outlet)?.id ?? null,
    };
  });

  routes.post('/merchants/:merchantId/outlets/:outletId/product-resets', (call) => {
    const { outlet, user } = atReset(call);
    if (plain(requiredText(call.body, 'confirm_name')) !== plain(outlet.name))
      throw badRequest('Type the outlet’s name to confirm.', { code: 'CONFIRM_NAME_MISMATCH' });
    const asked = readMode(outlet, call.body);
    // The repeat has to be recognised before the name check, which would find the catalog made by
    // the first run and answer with a conflict.
    const known = repeated(asked);
    if (known) return resultOf(known);
    refuseTakenName(asked);
    const { mode, name } = asked;
    return store.change({ userId: user.id }, (write) => {
      // What setListed returns is kept as product_ids, and the undo works from that list alone.
      const unlisted = setListed(write, store, { storeId: outlet.id, isListed: false }, listedAt(store, outlet.id));
      const catalog = name ? addCatalog(write, { merchantId: outlet.merchant_id, name }) : undefined;
      // A reset without a new catalog still switches the outlet to "manual" listing. The mode it
      // had goes into the reset row below, taken from the outlet as read before this change.
      if (catalog) giveCatalog(write, store, outlet, String(catalog.id));
      else write.put('stores', { id: outlet.id, catalog_listing_mode: 'manual' });
      // catalog_id is where the reset leaves the outlet: the new catalog, or the present one for
      // "unlist_all". undoable compares it with the outlet's catalog later, so it must not hold
      // the previous one.
      const reset = write.put('product_resets', {
        id: randomUUID(),
        store_id: outlet.id,
        merchant_id: outlet.merchant_id,
        mode,
        new_catalog_name: name,
        catalog_id: catalog?.id ?? outlet.catalog_id ?? null,
        previous_catalog_id: outlet.catalog_id ?? null,
        previous_listing_mode: outlet.catalog_listing_mode ?? null,
        product_ids: unlisted,
        unlisted_count: unlisted.length,
        created_by: user.id,
      });
      return resultOf(reset);
    });
  });

  // Built from the stored row alone, so a repeated request gets the same answer as the first.
  const resultOf = (reset: Row) => ({
    reset_id: reset.id,
    mode: reset.mode,
    unlisted_count: reset.unlisted_count,
    new_catalog: reset.new_catalog_name ? { id: reset.catalog_id, name: reset.new_catalog_name } : null,
  });

  routes.post('/merchants/:merchantId/outlets/:outletId/product-resets/:resetId/undo', (call) => {
    const { outlet, user } = atReset(call);
    const reset = resetsOf(outlet).find(({ id }) => id === call.params.resetId);
    if (!reset) throw notFound('There is no such reset.');
    // A second undo gets the counts stored by the first. This comes before the undoable check,
    // which passes over undone resets and would end in a conflict.
    if (reset.undone_at) return { restored_count: reset.restored_count, skipped_count: reset.skipped_count };
    if (undoable(outlet)?.id !== reset.id) {
      throw conflict('The outlet’s products were changed since, so this reset can no longer be undone.', {
        code: 'RESET_NOT_UNDOABLE',
      });
    }
    const previousId = optionalText(reset, 'previous_catalog_id') ?? null;
    const previous = previousId ? store.get('catalogs', previousId) : undefined;
    // Only a reset that changed the catalog has to move the outlet back, so only then does an
    // archived previous catalog stand in the way. An outlet that had no catalog passes.
    if (reset.mode === 'new_catalog' && previous?.is_active === false)
      throw conflict(`${previous.name} was archived since.`, { code: 'CATALOG_ARCHIVED' });
    return store.change({ userId: user.id }, (write) => {
      giveCatalog(write, store, outlet, previousId, 'manual');
      // Written after giveCatalog, which is handed "manual", so that the mode from before the
      // reset is the one that remains.
      write.put('stores', { id: outlet.id, catalog_listing_mode: reset.previous_listing_mode ?? null });
      const ids = textList(reset, 'product_ids');
      // Products deleted or moved to another catalog since are left off. With three ids of which
      // one was deleted, two are restored and one is skipped.
      const back = ids.filter((id) => {
        const product = store.get('products', id);
        return product && !product.deleted_at && product.catalog_id === previousId;
      });
      setListed(write, store, { storeId: outlet.id, isListed: true }, back);
      // Counts the products that qualify, including any that somebody listed again by hand in the
      // meantime.
      const counts = { restored_count: back.length, skipped_count: ids.length - back.length };
      write.put('product_resets', { id: reset.id, undone_at: now().toISOString(), ...counts });
      return counts;
    });
  });
}
