/*
 * Runs the schema fingerprint code against a test database whose tables are altered with real DDL
 * between two readings. The tests compare hashes to see which changes count, and compare result
 * objects by identity to see when a cached one is handed out. The last two take an introspection
 * of an altered or narrowed schema and check the lists of what is missing.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { getLocalDb, type LocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import {
  canonicalJson,
  checkLocalCapability,
  computeLocalFingerprint,
  findMissingLocalRequiredColumns,
  introspectLocalSchema,
  LOCAL_REQUIRED_COLUMNS,
  shapeFingerprintText,
} from './fingerprint';

it('canonical JSON has its keys in order and no blanks', () => {
  expect(canonicalJson({ b: [1, { d: null, c: 'x"' }], a: true })).toBe('{"a":true,"b":[1,{"c":"x\\"","d":null}]}');
});

describe('the local fingerprint', () => {
  useTestDb();
  let db: LocalDb;
  beforeEach(async () => {
    db = await getLocalDb();
  });
  const fingerprint = async () => (await computeLocalFingerprint(db)).fingerprint;

  it('changes only with the required columns', async () => {
    const first = await fingerprint();
    expect(findMissingLocalRequiredColumns((await computeLocalFingerprint(db)).introspection)).toEqual([]);
    // Neither the new column nor the new table is in the required list, so the hashed text stays
    // the same.
    await db.execAsync('ALTER TABLE products ADD COLUMN extra TEXT; CREATE TABLE other (id TEXT)');
    expect(await fingerprint()).toBe(first);
    await db.execAsync('ALTER TABLE products DROP COLUMN tracking_type');
    expect(await fingerprint()).not.toBe(first);
  });

  it('is kept until the schema changes, and never from inside a transaction', async () => {
    const kept = await computeLocalFingerprint(db);
    // An empty selection means the same as none, so both calls share one cache entry and toBe
    // finds the same object.
    expect(await computeLocalFingerprint(db, { includeTables: [] })).toBe(kept);
    await db.execAsync('BEGIN');
    await db.execAsync('ALTER TABLE products DROP COLUMN tracking_type');
    // The answer is computed inside the open transaction and therefore not cached. COMMIT alters
    // no table, so a cached answer would come back as the same object below.
    const inside = await computeLocalFingerprint(db);
    await db.execAsync('COMMIT');
    expect(await computeLocalFingerprint(db)).not.toBe(inside);
  });

  it('names what a missing table and a missing column leave out', async () => {
    await db.execAsync('DROP TABLE receipts; ALTER TABLE products DROP COLUMN tracking_type');
    const introspection = await introspectLocalSchema(db);
    // A missing table keeps its key with an empty list.
    expect(shapeFingerprintText(introspection)).toContain('"receipts":[]');
    expect(findMissingLocalRequiredColumns(introspection)).toEqual([
      { table: 'products', column: 'tracking_type' },
      ...(LOCAL_REQUIRED_COLUMNS.receipts ?? []).map((column) => ({ table: 'receipts', column })),
    ]);
  });

  it('says what the server asks for and the device lacks', async () => {
    const introspection = await introspectLocalSchema(db, { includeTables: ['store_products', 'products'] });
    expect(introspection.tables.store_products?.primary_key).toEqual(['store_id', 'product_id']);
    // INTEGER and integer both become NUMERIC, so price_cents passes while name, kept as TEXT,
    // doesn't. tenant_id and sale_events are filtered out before the comparison and give no
    // finding.
    const capability = checkLocalCapability(introspection, {
      store_products: { required_columns: { price_cents: { types: ['INTEGER'] }, shelf: { types: ['TEXT'] } } },
      products: { required_columns: { name: { types: ['integer'] }, tenant_id: {}, price_cents: {} } },
      sale_events: { required_columns: { id: {} } },
      novelties: { required_columns: { id: {} } },
    });
    expect(capability).toEqual({
      ok: false,
      missing: [
        { table: 'store_products', column: 'shelf', reason: 'column_missing' },
        {
          table: 'products',
          column: 'name',
          reason: 'type_mismatch',
          expected_types: ['NUMERIC'],
          actual_type: 'TEXT',
        },
        { table: 'novelties', reason: 'table_missing' },
      ],
    });
  });
});
