import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows, type RowMapping } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import type { PartnerPricingTable } from '@/lib/pricing/partner-tables';
import type { ServerRow } from '@/lib/values/server-row';

const KEEP_CREATED = { skipOnUpdate: ['created_at'] };

const MAPPINGS: Record<PartnerPricingTable, RowMapping> = {
  price_books: mapRows('price_books', KEEP_CREATED),
  price_book_sell_options: mapRows('price_book_sell_options', KEEP_CREATED),
  partners: mapRows('partners', KEEP_CREATED),
  partner_members: mapRows('partner_members', KEEP_CREATED),
  partner_outlets: mapRows('partner_outlets', KEEP_CREATED),
  outlet_price_books: mapRows('outlet_price_books', KEEP_CREATED),
};

/** Writes the server's rows of one partner pricing table and gives their number; rows without an id are left out. */
export async function applyPartnerPricingRow(
  db: LocalDb,
  table: PartnerPricingTable,
  rows: readonly ServerRow[],
  { now = nowIso() }: { now?: string } = {},
): Promise<number> {
  const keyed = rows.filter((row) => row.id);
  await applyMappedRows(db, MAPPINGS[table], table === 'price_books' ? keyed.map(withPlainDates) : keyed, now);
  return keyed.length;
}

/** A price book holds from one calendar day to another, whatever time of day the server writes with them. */
function withPlainDates(book: ServerRow): ServerRow {
  return { ...book, valid_from: plainDate(book.valid_from), valid_to: plainDate(book.valid_to) };
}

function plainDate(value: unknown): unknown {
  return typeof value === 'string' ? (/^\d{4}-\d{2}-\d{2}/.exec(value)?.[0] ?? value) : value;
}
