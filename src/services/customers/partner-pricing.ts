import type { ReadDb } from '@/db';
import { decideTillPersona } from '@/lib/cart/persona';
import type { PartnerPricing, TillPartnerChoice } from '@/lib/cart/records';
import {
  type BookMembership,
  type BookPriceRow,
  buildBookPriceMap,
  isSwitchedOff,
  localDateString,
  type PriceBook,
  parsePriceBooksMigrationMeta,
  pickPartnerMembership,
  priceBooksShimActive,
  resolveEffectivePartnerCommercialTerms,
  selectEffectivePriceBook,
} from '@/lib/pricing/partner-book';
import { groupBy } from '@/lib/values/group-by';

// A customer's partnerships, from this device alone. Whatever fails here means public prices, and never stops a sale.

interface CustomerAtOutlet {
  storeId: string | null | undefined;
  customerId: string | null | undefined;
}

interface Membership extends BookMembership {
  member_id: string;
  partner_id: string;
  partner_name: string;
  customer_id: string | null;
  profile_id: string | null;
  card_profile_id: string | null;
  own_minimum_order_cents: number | null;
  own_notices: string | null;
  parent_minimum_order_cents: number | null;
  parent_notices: string | null;
}

/** One for each partner that has a name. */
async function readMemberships(db: ReadDb, { storeId, customerId }: CustomerAtOutlet): Promise<Membership[]> {
  if (!storeId || !customerId) return [];
  const rows = await db.getAllAsync<Membership>(
    `SELECT m.id AS member_id, m.partner_id, m.customer_id, m.profile_id, card.profile_id AS card_profile_id,
       TRIM(p.name) AS partner_name, p.is_active AS partner_active, p.parent_partner_id, parent.is_active AS parent_active,
       COALESCE(here.price_book_id, p.price_book_id) AS own_book_id,
       COALESCE(parent_here.price_book_id, parent.price_book_id) AS parent_book_id,
       CASE WHEN here.id IS NULL THEN 1 ELSE here.is_active END AS outlet_active,
       p.minimum_order_cents AS own_minimum_order_cents, p.notices AS own_notices,
       parent.minimum_order_cents AS parent_minimum_order_cents, parent.notices AS parent_notices
     FROM stores s
     LEFT JOIN customers card ON card.id = ?2 AND card.deleted_at IS NULL
     JOIN partner_members m ON m.merchant_id = s.merchant_id AND m.deleted_at IS NULL
       AND (m.customer_id = ?2 OR m.profile_id = card.profile_id)
     JOIN partners p ON p.id = m.partner_id AND p.deleted_at IS NULL AND TRIM(p.name) != ''
     LEFT JOIN partners parent ON parent.id = p.parent_partner_id AND parent.deleted_at IS NULL
     LEFT JOIN partner_outlets here ON here.partner_id = p.id AND here.store_id = s.id AND here.deleted_at IS NULL
     LEFT JOIN partner_outlets parent_here ON parent_here.partner_id = parent.id AND parent_here.store_id = s.id
       AND parent_here.deleted_at IS NULL
     WHERE s.id = ?1`,
    [storeId, customerId],
  );
  const who = { profileColumnReady: true, customerId, cardProfileId: rows[0]?.card_profile_id };
  return [...groupBy(rows, (row) => row.partner_id).values()].flatMap(
    (ofPartner) => pickPartnerMembership(ofPartner, who) ?? [],
  );
}

const isPricingChoice = (membership: Membership) =>
  !isSwitchedOff(membership.partner_active) && !isSwitchedOff(membership.outlet_active);

const toChoice = (membership: Membership): TillPartnerChoice => ({
  partnerId: membership.partner_id,
  partnerName: membership.partner_name,
});

const membershipsOrNone = (db: ReadDb, who: CustomerAtOutlet) => readMemberships(db, who).catch((): Membership[] => []);

/** Fails where the memberships can't be read. */
export async function listTillPartnerChoices(db: ReadDb, who: CustomerAtOutlet): Promise<TillPartnerChoice[]> {
  return (await readMemberships(db, who)).filter(isPricingChoice).map(toChoice);
}

export async function listCustomerPartnerMemberships(db: ReadDb, who: CustomerAtOutlet) {
  const memberships = await membershipsOrNone(db, who);
  return memberships.map((membership) => ({
    memberId: membership.member_id,
    ...toChoice(membership),
    appliesHere: isPricingChoice(membership),
  }));
}

/** All partnerships in one line, whether or not they apply here. */
export async function loadCustomerPartnerGroup(
  db: ReadDb,
  who: CustomerAtOutlet,
): Promise<(TillPartnerChoice & { several?: true }) | null> {
  const choices = (await membershipsOrNone(db, who)).map(toChoice);
  const [first = null] = choices;
  if (!first || choices.length === 1) return first;
  return { ...first, partnerName: choices.map(({ partnerName }) => partnerName).join(', '), several: true };
}

/** Null is public prices, also while the cashier has yet to choose between partnerships. */
export async function loadPartnerPriceBookForCustomer(
  db: ReadDb,
  { storeId, customerId, partnerId = null, now }: CustomerAtOutlet & { partnerId?: string | null; now?: Date },
): Promise<PartnerPricing | null> {
  if (!storeId || !customerId) return null;
  try {
    const memberships = (await readMemberships(db, { storeId, customerId })).filter(isPricingChoice);
    const persona = decideTillPersona(memberships.map(toChoice), partnerId);
    const membership =
      persona.status === 'partner' && memberships.find(({ partner_id }) => partner_id === persona.partnerId);
    const book = membership && (await findBookAtOutlet(db, storeId, membership, localDateString(now)));
    if (!book) return null;
    const terms = resolveEffectivePartnerCommercialTerms({
      ownMinimumOrderCents: membership.own_minimum_order_cents,
      parentMinimumOrderCents: membership.parent_minimum_order_cents,
      ownNotices: membership.own_notices,
      parentNotices: membership.parent_notices,
    });
    return {
      customerId,
      ...toChoice(membership),
      priceBookId: book.id,
      priceBookName: book.name,
      usesParentBook: !membership.own_book_id,
      effectiveMinimumOrderCents: terms.minimum_order_cents,
      effectiveNotices: terms.notices,
      usesParentMinimumOrder: terms.uses_parent_minimum_order,
      usesParentNotices: terms.uses_parent_notices,
      prices: buildBookPriceMap(await readBookPrices(db, book.id)),
    };
  } catch (error) {
    console.warn('[partner-book-loader] public pricing applies:', error);
    return null;
  }
}

async function findBookAtOutlet(
  db: ReadDb,
  storeId: string,
  membership: Membership,
  today: string,
): Promise<PriceBook | null> {
  const books = await db.getAllAsync<PriceBook>('SELECT * FROM price_books WHERE id IN (?, ?)', [
    membership.own_book_id,
    membership.parent_book_id,
  ]);
  const booksById = Object.fromEntries(books.map((book) => [book.id, book]));
  const book = booksById[selectEffectivePriceBook({ membership, booksById, today }).price_book_id ?? ''];
  if (!book) return null;

  const outlet = await db.getFirstAsync<{
    merchantId: string | null;
    merchantMetadata: string | null;
    catalog_id: string | null;
  }>(
    `SELECT s.merchant_id AS merchantId, m.metadata AS merchantMetadata, s.catalog_id
     FROM stores s LEFT JOIN merchants m ON m.id = s.merchant_id WHERE s.id = ?`,
    [storeId],
  );
  const isEnabled = await isPriceBookEnabledAtOutlet(db, { storeId, priceBookId: book.id, ...outlet }).catch(
    () => true,
  );
  const catalogs = [outlet?.catalog_id?.trim(), book.catalog_id?.trim()].filter(Boolean);
  return isEnabled && new Set(catalogs).size <= 1 ? book : null;
}

export async function isPriceBookEnabledAtOutlet(
  db: ReadDb,
  book: {
    storeId: string;
    priceBookId: string;
    merchantId?: string | null;
    merchantMetadata?: unknown;
    shimActiveOverride?: boolean;
  },
): Promise<boolean> {
  const isShimActive =
    book.shimActiveOverride ?? priceBooksShimActive(parsePriceBooksMigrationMeta(book.merchantMetadata));
  const found = await db.getFirstAsync(
    `SELECT 1 FROM outlet_price_books WHERE store_id = ?1 AND price_book_id = ?2 AND deleted_at IS NULL
     UNION ALL
     SELECT 1 FROM partner_outlets here
     LEFT JOIN partners p ON p.id = here.partner_id AND p.deleted_at IS NULL
     JOIN stores s ON s.id = here.store_id AND s.merchant_id = ?3
     JOIN price_books b ON b.id = ?2 AND b.catalog_id = s.catalog_id
     WHERE ?4 AND here.store_id = ?1 AND here.deleted_at IS NULL AND ?2 IN (here.price_book_id, p.price_book_id)`,
    [book.storeId, book.priceBookId, book.merchantId ?? null, Number(isShimActive)],
  );
  return found !== null;
}

/** Without units that were dropped from their product; one that never had a stack row stays. */
function readBookPrices(db: ReadDb, priceBookId: string): Promise<BookPriceRow[]> {
  return db.getAllAsync(
    `SELECT o.product_id, o.uom_id, o.sell_price_cents
     FROM price_book_sell_options o JOIN products p ON p.id = o.product_id AND p.deleted_at IS NULL
     WHERE o.price_book_id = ? AND o.deleted_at IS NULL
       AND COALESCE((SELECT MAX(deleted_at IS NULL) FROM product_uom_stacks WHERE product_id = o.product_id AND uom_id = o.uom_id), 1)`,
    [priceBookId],
  );
}
