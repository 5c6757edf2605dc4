/*
 * Keeps an organisation's suppliers: listing, adding, changing and deleting them, importing them
 * from a file, and choosing which outlets they serve. Import has two steps that send the same
 * rows, first a plan that writes nothing, then the import, which works the plan out again. Adding,
 * deleting and importing are built to be repeated after a lost answer without making a second
 * supplier. Deleted suppliers stay in the store with a `deleted_at`, and the shared `suppliersOf`
 * leaves them out.
 */
import { randomUUID } from 'node:crypto';
import { stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { MAX_SUPPLIER_IMPORT_ROWS, type SupplierImportRow } from '../../../src/lib/stock/supplier-import/columns';
import { describeSupplierMatch, planSupplierImport } from '../../../src/lib/stock/supplier-import/plan';
import { atMerchant, outletsAllowing, ownRow } from '../../auth/access';
import { outletsServedBy, servesOutlet, setServedOutlets } from '../../books/stock/serving';
import type { Row } from '../../data/rows';
import { badRequest, forbidden } from '../../http/errors';
import {
  type Input,
  inputList,
  oneOf,
  optionalFlag,
  optionalText,
  requiredNumber,
  requiredText,
  textList,
} from '../../http/input';
import { byName } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * The optional texts of a supplier. Adding, changing and importing all read this list, so a new
 * key takes effect in all three.
 */
const TEXTS = ['contact_email', 'contact_name', 'contact_phone', 'address', 'description'] as const;

/** Whom the organisation buys from. */
export function supplierCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const suppliersOf = (merchantId: string) =>
    store.all('suppliers').filter((row) => row.merchant_id === merchantId && !row.deleted_at);
  // A supplier without an `is_active` value counts as active; only an explicit false switches it
  // off.
  const recordOf = (supplier: Row) => ({
    ...supplier,
    is_active: supplier.is_active !== false,
    assigned_stores: outletsServedBy(store, 'supplier', String(supplier.id)).map((id) => ({
      id,
      name: store.get('stores', id)?.name,
    })),
  });
  // A missing text becomes null, which lets the search for a known supplier compare field by field
  // and lets a change clear a text.
  const textsOf = ({ body }: Call, keys: readonly string[]) =>
    Object.fromEntries(keys.map((key) => [key, optionalText(body, key) ?? null]));

  routes.get('/merchants/:merchantId/suppliers', (call) => {
    const { outlet } = atMerchant(services, call, ['warehouse:read', 'warehouse:update', 'settings:update']);
    return suppliersOf(outlet.merchant_id).sort(byName).map(recordOf);
  });

  routes.post('/merchants/:merchantId/suppliers', (call) => {
    const { outlet, user } = atMerchant(services, call, 'warehouse:update');
    const supplier = { ...textsOf(call, TEXTS), name: requiredText(call.body, 'name') };
    // The same supplier in every word is the same supplier: its first answer got lost, or it was switched off.
    const known = suppliersOf(outlet.merchant_id).find((row) =>
      Object.entries(supplier).every(([key, value]) => (row[key] ?? null) === value),
    );
    // Reached only if the name and all the optional texts are equal, with missing and null treated
    // alike. One different phone number makes a new supplier.
    if (known) {
      const id = String(known.id);
      // The new list repeats the outlets served so far, so that adding this one drops none of
      // them.
      if (!servesOutlet(store, 'supplier', id, outlet.id))
        setServedOutlets(store, 'supplier', id, [...outletsServedBy(store, 'supplier', id), outlet.id]);
      if (known.is_active !== false) return recordOf(known);
      return recordOf(store.change({ userId: user.id }, (write) => write.put('suppliers', { id, is_active: true })));
    }
    const owned = { ...supplier, id: randomUUID(), merchant_id: outlet.merchant_id, is_active: true };
    return recordOf(store.change({ userId: user.id }, (write) => write.put('suppliers', owned)));
  });

  routes.patch('/merchants/:merchantId/suppliers/:supplierId', (call) => {
    const { outlet, user } = atMerchant(services, call, 'warehouse:update');
    const { id } = ownRow(store, outlet, 'suppliers', call.params.supplierId, 'supplier');
    const { body } = call;
    // Only keys that were sent are changed. An absent key leaves its field out of the write,
    // whereas one sent without a text turns into null. The name can be replaced but not cleared.
    const changes = {
      ...textsOf(
        call,
        TEXTS.filter((key) => key in body),
      ),
      ...('name' in body && { name: requiredText(body, 'name') }),
      ...('is_active' in body && { is_active: optionalFlag(body, 'is_active') ?? true }),
    };
    return recordOf(store.change({ userId: user.id }, (write) => write.put('suppliers', { id, ...changes })));
  });

  // Deliveries keep the supplier's name of their own.
  routes.delete('/merchants/:merchantId/suppliers/:supplierId', (call) => {
    const { outlet, user } = atMerchant(services, call, 'warehouse:update');
    const gone = store.get('suppliers', String(call.params.supplierId));
    // A repeated delete succeeds and keeps the first time of deletion. The organisation is
    // compared here because this path returns before `ownRow` is asked.
    if (gone?.deleted_at && gone.merchant_id === outlet.merchant_id) return {};
    const { id } = ownRow(store, outlet, 'suppliers', call.params.supplierId, 'supplier');
    store.change({ userId: user.id }, (write) =>
      write.put('suppliers', { id, is_active: false, deleted_at: now().toISOString() }),
    );
    return {};
  });

  // Of a file. What may be there already is for a person to decide, and comes back in `include_lines`.
  routes.post(
    '/merchants/:merchantId/suppliers/import/plan',
    (call) => {
      const { outlet } = atMerchant(services, call, 'warehouse:update');
      const rows = readImport(call.body);
      return { entries: planSupplierImport(rows, suppliersOf(outlet.merchant_id), countryOf(outlet)) };
    },
    { large: true },
  );

  routes.post(
    '/merchants/:merchantId/suppliers/import',
    (call) => {
      const { outlet, user } = atMerchant(services, call, 'warehouse:update');
      const { merchant_id } = outlet;
      const rows = readImport(call.body);
      const importId = requiredText(call.body, 'import_id');
      // Anything but a list counts as no lines included, so doubtful rows then stay out.
      const included = new Set(Array.isArray(call.body.include_lines) ? call.body.include_lines : []);
      // Sent again after a lost answer, its rows land on the suppliers that they made.
      const idOf = (line: number) => stableUuidFromSeed(`vesk:supplier-import:${merchant_id}:${importId}:${line}`);
      const own = new Set(rows.map(({ line }) => idOf(line)));
      const others = suppliersOf(merchant_id).filter(({ id }) => !own.has(String(id)));
      const plan = planSupplierImport(rows, others, countryOf(outlet));
      // All rows are written in one change, and each sent row gets a result, imported or not.
      return store.change({ userId: user.id }, (write) => ({
        results: rows.map(({ line, ...fields }, at) => {
          // The plan is matched to the rows by position, so `planSupplierImport` has to keep their
          // order and number.
          const { status, issues = [], match } = plan[at] ?? {};
          const id = idOf(line);
          // A skipped row stays out even if its line was included. A row under review goes in when
          // somebody included it, or when an earlier attempt has already made its supplier.
          if (status === 'skipped' || (status === 'review' && !included.has(line) && !store.get('suppliers', id))) {
            const reason = match ? describeSupplierMatch(match) : issues[0]?.message;
            return { line, status: 'not_imported', reason };
          }
          // A supplier that is there from an earlier attempt is not overwritten, so edits made
          // since then survive a repeat.
          if (!store.get('suppliers', id)) write.put('suppliers', { ...fields, id, merchant_id, is_active: true });
          return { line, status: 'imported', supplier_id: id };
        }),
      }));
    },
    { large: true },
  );

  /** Adds or removes only what is named, so that a colleague's choice for another supplier or outlet stands. */
  routes.post(
    '/merchants/:merchantId/suppliers/assignments',
    (call) => {
      const { outlet, user } = atMerchant(services, call, 'settings:update');
      const mode = oneOf(call.body, 'mode', ['add', 'remove']);
      const allowed = new Set(
        outletsAllowing(store, user.id, outlet.merchant_id, 'settings:update').map(({ id }) => id),
      );
      const storeIds = textList(call.body, 'store_ids');
      // One outlet without the right refuses the whole request, before anything is written.
      if (!storeIds.every((id) => allowed.has(id)))
        throw forbidden('You can’t change the suppliers of all these outlets.', { permission: 'settings:update' });
      // All suppliers are looked up before the change begins, so that a wrong id does not surface
      // halfway through it.
      const ids = textList(call.body, 'supplier_ids').map(
        (id) => ownRow(store, outlet, 'suppliers', id, 'supplier').id,
      );
      return store.change({ userId: user.id }, () => {
        let changed = 0;
        for (const id of new Set(ids.map(String))) {
          // Within this loop `now` means the outlets served at present and hides the clock of the
          // same name.
          const now = outletsServedBy(store, 'supplier', id);
          const isNamed = (storeId: string) => storeIds.includes(storeId);
          const next =
            mode === 'add' ? [...new Set([...now, ...storeIds])] : now.filter((storeId) => !isNamed(storeId));
          // Adding can only lengthen the list and removing only shorten it, so an equal length
          // means nothing to do. A supplier of A and B, given B and C, goes from 2 to 3 and adds 1
          // to the count.
          if (next.length === now.length) continue;
          changed += Math.abs(next.length - now.length);
          setServedOutlets(store, 'supplier', id, next);
        }
        // Counts pairs of supplier and outlet, not suppliers: two suppliers that each gain two
        // outlets make 4.
        return { changed_count: changed };
      });
    },
    { large: true },
  );
}

const countryOf = ({ country_code }: Row) => (typeof country_code === 'string' ? country_code : null);

/**
 * A row without a name is not refused here but passed on with an empty one, and empty texts are
 * left out altogether. The line number is required, because the import derives the supplier's id
 * from it.
 */
function readImport(body: Input): SupplierImportRow[] {
  const rows = inputList(body, 'rows').map((sent) => ({
    line: requiredNumber(sent, 'line', { min: 1 }),
    name: optionalText(sent, 'name') ?? '',
    ...Object.fromEntries(TEXTS.flatMap((key) => (optionalText(sent, key) ? [[key, optionalText(sent, key)]] : []))),
  }));
  if (rows.length > MAX_SUPPLIER_IMPORT_ROWS)
    throw badRequest(`Import at most ${MAX_SUPPLIER_IMPORT_ROWS} suppliers at once.`);
  return rows;
}
