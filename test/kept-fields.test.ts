import { beforeEach, expect, it, vi } from 'vitest';
import type { CustomerChanges } from '@/lib/customers/customer';
import { buildCreateCustomerInput } from '@/lib/customers/form-input';
import { type ProductChanges, updateProduct } from '@/services/catalog/product-service/update';
import { createCustomer } from '@/services/customers/create';
import { updateCustomer } from '@/services/customers/update';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../server/testing';
import { openTill, type Till } from './tills';
import { touched } from './touched';

// Whatever a form can change arrives at the other tills. A field that the forms get has to be named here to compile, and
// one that the server or the pull doesn't know fails.

const { customerId, cashier, products, storeId } = TINY;
const productId = products[0].id;
const server = withOpenTill();
let till: Till;
let other: Till;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'owner' }));
  till = await openTill(server(), 'till');
  other = await openTill(server(), 'other');
});

const INSTITUTION = '5b0c7a52-9c3e-4a41-8c1f-0d6f3a8d2b11';
const DEPARTMENT = '5b0c7a52-9c3e-4a41-8c1f-0d6f3a8d2b12';
const CUSTOMER: Required<CustomerChanges> = {
  name: 'Efua Mensah',
  phone: '+233244555666',
  email: 'efua@example.com',
  address: '4 Ring Road',
  town: 'Kumasi',
  notes: 'Comes on Fridays',
  party_type: 'person',
  institution_id: null,
  employer_institution_id: INSTITUTION,
  department_id: DEPARTMENT,
  latitude: 6.6885,
  longitude: -1.6244,
  credit_limit_cents: 50_000,
  payment_terms_days: 14,
  is_active: true,
};

it('all fields of a customer who is added', async () => {
  // What is owed and when belongs to the profile.
  const { is_active: _, credit_limit_cents: _limit, payment_terms_days: _terms, ...fields } = CUSTOMER;
  await till(async () => {
    const typed = { ...fields, storeId, institutionId: INSTITUTION, departmentId: DEPARTMENT };
    await createCustomer(buildCreateCustomerInput(typed));
    await runSyncCycle('manual');
  });
  const arrived = await other(async () => {
    await runSyncCycle('manual');
    return readRows(`SELECT * FROM customers WHERE phone = '${CUSTOMER.phone}'`);
  });
  expect(arrived).toMatchObject([fields]);
});

const PRODUCT: Required<{ [Part in keyof ProductChanges]: Required<ProductChanges[Part]> }> = {
  name: 'Cocoa drink, new recipe',
  description: 'With less sugar',
  sku: 'COC-NEW',
  barcode: '6001234567890',
  costCents: 3100,
  priceCents: 4700,
  lowStockThreshold: 0.4167,
  shelfLabelId: null,
  baseUomId: TINY.pieceId,
  discount: {
    discountPriceCents: 4300,
    discountPercentage: null,
    discountStartDate: '2026-01-01T00:00:00.000Z',
    discountEndDate: '2099-01-01T00:00:00.000Z',
  },
  photo: {
    imageUrl: 'https://ik.example.com/cocoa.jpg',
    imageThumbnailUrl: 'https://ik.example.com/cocoa-small.jpg',
    imagePath: null,
    imagekitFileId: 'file-1',
  },
  taxExempt: true,
  category: { subcategoryId: null, specSchemaVersion: 1, specValues: null },
  isActive: true,
  expiresOn: '2027-06-30',
  expiryKind: 'best_before',
};

/** When each of them wrote. */
const TIMES = ['version', 'updated_at', 'classified_at'];

it.each([
  ['customer', 'customers', customerId, () => updateCustomer(customerId, touched(CUSTOMER))],
  ['product', 'products', productId, () => updateProduct(productId, touched(PRODUCT))],
])('all fields of a %s', async (_what, table, id, save) => {
  const read = async () => (await readRows(`SELECT * FROM ${table} WHERE id = '${id}'`))[0] ?? {};
  const written = await till(async () => {
    const before = await read();
    await save();
    const after = Object.entries(await read());
    await runSyncCycle('manual');
    return after.filter(([column, value]) => value !== before[column] && value !== '{}' && !TIMES.includes(column));
  });
  expect(written.length).toBeGreaterThan(10);
  const arrived = await other(async () => {
    await runSyncCycle('manual');
    return read();
  });
  expect(arrived).toMatchObject(Object.fromEntries(written));
});
