/*
 * Stores what this device knows of an outlet: its own row, its merchant, its settings and the mark
 * that says which outlet is open. The rows go through column mappings that supply defaults, and
 * the mark is a single entry in the app state. An outlet must be written before it can be marked
 * as open, because setActiveStore looks it up first. Apart from markActiveStore, which opens a
 * transaction, the functions use the handle they are given.
 */
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { LocalDb, ReadDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { numberOr, type ServerRow } from '@/lib/values/server-row';
import { applyStoreSettingsRow } from '@/services/catalog/catalog-rows';

/** An outlet as the server or the local `stores` table describes it. */
export type OutletRecord = ServerRow & { readonly id: string };

const ACTIVE_STORE_KEY = 'active_store_id';

/**
 * An answer without a target, tax rate or store type brings back the default, even if another
 * value was stored. Only the columns to preserve keep theirs.
 */
const OUTLETS = mapRows('stores', {
  aliases: { platform_channel_id: ['platform_category_id'] },
  defaults: { tax_rate: 0, target: '["b2c"]', store_type: 'retail' },
  // Not every answer describes these, and the device may know them from elsewhere.
  preserveIfNull: ['owner_id', 'timezone', 'tax_included', 'tax_configuration', 'metadata'],
});

export async function upsertStore(db: LocalDb, outlet: OutletRecord, now: string): Promise<void> {
  await applyMappedRows(db, OUTLETS, [outlet], now);
}

/**
 * No columns are preserved here, unlike for outlets.
 */
const MERCHANTS = mapRows('merchants', {
  defaults: {
    name: 'Merchant',
    entity_type: 'individual',
    kyc_status: 'not_started',
    status: 'active',
    version: 1,
  },
});

export async function upsertMerchant(db: LocalDb, merchant: ServerRow, now: string): Promise<void> {
  await applyMappedRows(db, MERCHANTS, [merchant], now);
}

/**
 * One object shared by six days, so a change made to it in place would show in all of them. Sunday
 * is a copy.
 */
const WORKING_DAY = { open: '08:00', close: '18:00', closed: false };
const DEFAULT_BUSINESS_HOURS = {
  monday: WORKING_DAY,
  tuesday: WORKING_DAY,
  wednesday: WORKING_DAY,
  thursday: WORKING_DAY,
  friday: WORKING_DAY,
  saturday: WORKING_DAY,
  sunday: { ...WORKING_DAY, closed: true },
};

/** Writes the outlet's settings with a value for everything the app relies on. */
export async function ensureStoreSettings(
  db: LocalDb,
  outlet: OutletRecord,
  now: string,
  settings: ServerRow = {},
): Promise<void> {
  // Rounds first and applies the lower limit afterwards. A sync interval of 2 becomes 5, one of
  // 7.6 becomes 8, and a missing one becomes 15.
  const wholeAtLeast = (least: number, value: unknown, fallback: number) =>
    Math.max(least, Math.round(numberOr(value, fallback)));

  // The given settings are spread first, so those not named below pass through unchanged, while
  // store_id is taken from the outlet whatever they say. With the ?? fallbacks a 0 or false that
  // was set on purpose stays; only null and undefined are filled in.
  await applyStoreSettingsRow(
    db,
    {
      ...settings,
      store_id: outlet.id,
      receipt_template: settings.receipt_template ?? { header: '', footer: 'Thank you for your business!' },
      tax_configuration: settings.tax_configuration ?? {
        tax_included: false,
        default_tax_rate: numberOr(outlet.tax_rate, 0),
      },
      payment_methods: settings.payment_methods ?? ['cash', 'card', 'mobile'],
      delivery_pricing_policy: settings.delivery_pricing_policy ?? null,
      business_hours: settings.business_hours ?? DEFAULT_BUSINESS_HOURS,
      offline_mode_enabled: settings.offline_mode_enabled ?? 1,
      sync_interval_minutes: wholeAtLeast(5, settings.sync_interval_minutes, 15),
      bootstrap_interval_minutes: wholeAtLeast(15, settings.bootstrap_interval_minutes, 60),
      auto_lock_minutes: wholeAtLeast(0, settings.auto_lock_minutes, 30),
      low_stock_alert_enabled: settings.low_stock_alert_enabled ?? 1,
      low_stock_threshold: wholeAtLeast(0, settings.low_stock_threshold, 10),
      auto_backup_enabled: settings.auto_backup_enabled ?? 1,
      currency_code: settings.currency_code ?? outlet.currency_code ?? null,
      timezone: settings.timezone ?? outlet.timezone ?? 'Africa/Accra',
      max_product_discount_percent: settings.max_product_discount_percent ?? null,
      stock_migrated_at: settings.stock_migrated_at ?? null,
      stock_migration_checksum: settings.stock_migration_checksum ?? null,
      store_protocol_version: numberOr(settings.store_protocol_version, 0),
      marketplace_checkout_payment_methods: settings.marketplace_checkout_payment_methods ?? null,
      pos_payment_methods: settings.pos_payment_methods ?? null,
      created_at: settings.created_at ?? now,
      updated_at: settings.updated_at ?? now,
    },
    { now },
  );
}

/** Marks the outlet that is open on this device; without one, none is. */
export async function setActiveStore(db: LocalDb, storeId: string | null | undefined): Promise<void> {
  // An empty string clears the mark too, just like null.
  if (!storeId) {
    await deleteAppState(db, ACTIVE_STORE_KEY);
    return;
  }
  const known = await db.getFirstAsync('SELECT id FROM stores WHERE id = ?', [storeId]);
  // Thrown before anything is written, so the outlet marked until now stays the open one.
  if (!known) throw new Error(`Attempted to activate unknown store ${storeId}`);
  await writeAppState(db, ACTIVE_STORE_KEY, storeId);
}

/** The outlet that was open on this device last, whoever had it open. */
export const readActiveStoreId = (db: ReadDb): Promise<string | null> => readAppState(db, ACTIVE_STORE_KEY);

export async function markActiveStore(storeId: string): Promise<void> {
  // Puts the lookup and the write in one transaction, so the outlet can't disappear between the
  // two. For an unknown outlet the promise rejects.
  await withDbTransaction((db) => setActiveStore(db, storeId), `markActiveStore:${storeId}`);
}
