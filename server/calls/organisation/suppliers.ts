import { randomUUID } from 'node:crypto';
import { atMerchant, ownRow } from '../../auth/access';
import { outletsServedBy } from '../../books/serving';
import type { Row } from '../../data/rows';
import { optionalFlag, optionalText, requiredText } from '../../http/input';
import { byName } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const TEXTS = ['contact_email', 'contact_name', 'contact_phone', 'address', 'description'];

/** Whom the organisation buys from. */
export function supplierCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const suppliersOf = (merchantId: string) =>
    store.all('suppliers').filter((row) => row.merchant_id === merchantId && !row.deleted_at);
  const recordOf = (supplier: Row) => ({
    ...supplier,
    is_active: supplier.is_active !== false,
    assigned_stores: outletsServedBy(store, 'supplier', String(supplier.id)).map((id) => ({
      id,
      name: store.get('stores', id)?.name,
    })),
  });
  const textsOf = ({ body }: Call, keys: readonly string[]) =>
    Object.fromEntries(keys.map((key) => [key, optionalText(body, key) ?? null]));

  routes.get('/merchants/:merchantId/suppliers', (call) => {
    const { store: outlet } = atMerchant(services, call, ['warehouse:read', 'warehouse:update', 'settings:update']);
    return suppliersOf(outlet.merchant_id).sort(byName).map(recordOf);
  });

  routes.post('/merchants/:merchantId/suppliers', (call) => {
    const { store: outlet, user } = atMerchant(services, call, 'warehouse:update');
    const supplier = { ...textsOf(call, TEXTS), name: requiredText(call.body, 'name') };
    // The same supplier in every word is the same supplier: its first answer got lost.
    const known = suppliersOf(outlet.merchant_id).find((row) =>
      Object.entries(supplier).every(([key, value]) => (row[key] ?? null) === value),
    );
    if (known) return recordOf(known);
    const owned = { ...supplier, id: randomUUID(), merchant_id: outlet.merchant_id, is_active: true };
    return recordOf(store.change({ userId: user.id }, (write) => write.put('suppliers', owned)));
  });

  routes.patch('/merchants/:merchantId/suppliers/:supplierId', (call) => {
    const { store: outlet, user } = atMerchant(services, call, 'warehouse:update');
    const { id } = ownRow(store, outlet, 'suppliers', call.params.supplierId, 'supplier');
    const { body } = call;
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
    const { store: outlet, user } = atMerchant(services, call, 'warehouse:update');
    const gone = store.get('suppliers', String(call.params.supplierId));
    if (gone?.deleted_at && gone.merchant_id === outlet.merchant_id) return {};
    const { id } = ownRow(store, outlet, 'suppliers', call.params.supplierId, 'supplier');
    store.change({ userId: user.id }, (write) =>
      write.put('suppliers', { id, is_active: false, deleted_at: now().toISOString() }),
    );
    return {};
  });
}
