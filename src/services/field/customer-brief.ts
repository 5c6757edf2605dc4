/*
 * Gathers what a store needs to know about one customer: how the account stands, and the newest
 * orders, payments and charges. The database reads run inside a single withLocalDb callback, and
 * the shaping follows once that has returned. Order rows pass through withMoneyLabels, which turns
 * them into BriefOrder values and has their money labels settled against linked payments, while
 * ledger rows are handed on as they were read. Nothing is written here.
 */
import { type SqlRow, withLocalDb } from '@/db';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { effectiveCreditLimitCents } from '@/lib/customers/credit-limit';
import {
  type BriefOrder,
  STOP_HUB_CHARGE_TYPES,
  STOP_HUB_HISTORY_LIMIT,
  STOP_HUB_PAYMENT_TYPES,
  stopHubOrderMoneyLabel,
} from '@/lib/field/customer-brief';
import { soldCentsOf } from '@/lib/sales/unpaid-goods';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { withLinkedPaymentMoneyLabels } from '@/services/receivables/linked-money';

/** What changes a brief. */
export const CUSTOMER_BRIEF_TABLES = [
  'sales',
  'sale_items',
  'credit_transactions',
  'customers',
  'customer_profiles',
  'store_settings',
];

/** Money taken on an account is a sale too, but no order of goods. */
export const STOP_HUB_GOODS_ORDER_SQL = `s.deleted_at IS NULL
  AND COALESCE(s.lifecycle_status, '') NOT IN ('cancelled', 'voided', 'draft')
  AND COALESCE(CASE WHEN json_valid(s.source) THEN json_extract(s.source, '$.payment_only') END, 0) NOT IN (1, 'true', '1')
  AND LOWER(COALESCE(CASE WHEN json_valid(s.source)
    THEN COALESCE(json_extract(s.source, '$.type'), json_extract(s.source, '$.source.type')) END, '')) <> 'account_collect'`;

export interface CustomerBrief {
  /**
   * Null when no customer row matches, since an unknown customer gives an empty brief and not an
   * error.
   */
  knownSince: string | null;
  /** Above 0 the customer owes. */
  creditBalanceCents: number;
  creditLimitCents: number | null;
  /**
   * Null for anyone whose party type isn't 'business', even where the profile holds terms.
   */
  paymentTermsDays: number | null;
  /** Newest first, like the rest. */
  orders: BriefOrder[];
  /**
   * Payments and charges are cut off separately, so many of the one never push out the other.
   */
  payments: CreditTransactionRow[];
  charges: CreditTransactionRow[];
}

/**
 * Both profile columns, limit_cents and terms, are null when the customer has no undeleted
 * profile.
 */
interface AccountRow {
  created_at: string | null;
  balance: number | null;
  party_type: string | null;
  limit_cents: number | null;
  terms: number | null;
}

/**
 * An empty string becomes null as well, so a blank fulfillment status also falls back to 'placed'.
 */
const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);
const count = (value: unknown): number => Number(value) || 0;

/** The last of a customer's orders, payments and charges, and where their account stands. */
export async function loadStopHubCustomerBrief(storeId: string, customerId: string): Promise<CustomerBrief> {
  const { account, defaultLimit, orders, payments, charges } = await withLocalDb(async (db) => {
    // The types are bound as one JSON array that json_each unpacks, so a single placeholder serves
    // a list of any length.
    const ledger = (types: readonly string[]) =>
      db.getAllAsync<CreditTransactionRow>(
        `SELECT * FROM credit_transactions WHERE customer_id = ? AND store_id = ?
           AND type IN (SELECT value FROM json_each(?)) ORDER BY created_at DESC LIMIT ?`,
        [customerId, storeId, JSON.stringify(types), STOP_HUB_HISTORY_LIMIT],
      );
    // The profile's deleted_at test belongs to the join. In the WHERE clause it would drop a
    // customer whose profile is deleted, instead of giving them without limit and terms.
    const account = await db.getFirstAsync<AccountRow>(
      `SELECT c.created_at, c.credit_balance_cents AS balance, c.party_type, p.credit_limit_cents AS limit_cents,
         p.payment_terms_days AS terms
       FROM customers c LEFT JOIN customer_profiles p ON p.id = c.profile_id AND p.deleted_at IS NULL
       WHERE c.id = ? AND c.store_id = ?`,
      [customerId, storeId],
    );
    // A failed read of the settings counts as no default limit, so the brief still loads. A
    // failure of the other reads rejects the whole call.
    const settings = await db
      .getFirstAsync<{ cents: number | null }>(
        'SELECT default_credit_limit_cents AS cents FROM store_settings WHERE store_id = ? LIMIT 1',
        [storeId],
      )
      .catch(() => null);
    // Item count and first name come from subqueries, so each sale stays one row and LIMIT counts
    // orders, not items.
    const orders = await db.getAllAsync<SqlRow>(
      `SELECT s.id, s.placed_at, s.total_cents, s.fulfillment_status, s.payment_method, s.buyer_payment_status,
         s.amount_paid_cents, s.store_funds_status, s.source, s.short_supply_goods_cents, s.short_supply_shipping_cents,
         (SELECT COUNT(*) FROM sale_items i WHERE i.sale_id = s.id AND i.deleted_at IS NULL) AS item_count,
         (SELECT i.product_name FROM sale_items i WHERE i.sale_id = s.id AND i.deleted_at IS NULL
          ORDER BY i.created_at LIMIT 1) AS first_item_name
       FROM sales s WHERE s.customer_id = ? AND s.store_id = ? AND ${STOP_HUB_GOODS_ORDER_SQL}
       ORDER BY s.placed_at DESC LIMIT ?`,
      [customerId, storeId, STOP_HUB_HISTORY_LIMIT],
    );
    const [payments, charges] = await Promise.all([ledger(STOP_HUB_PAYMENT_TYPES), ledger(STOP_HUB_CHARGE_TYPES)]);
    return { account, defaultLimit: settings?.cents, orders, payments, charges };
  });
  return {
    knownSince: account?.created_at ?? null,
    creditBalanceCents: account?.balance ?? 0,
    creditLimitCents: effectiveCreditLimitCents(account?.limit_cents, defaultLimit),
    paymentTermsDays: account?.party_type === 'business' ? account.terms : null,
    orders: await withMoneyLabels(orders),
    payments,
    charges,
  };
}

async function withMoneyLabels(rows: readonly SqlRow[]): Promise<BriefOrder[]> {
  // With total_cents at 10000 and soldCentsOf giving 8000, the order shows 8000 and the remaining
  // 2000 goes on below as unpaidShortSupplyCents.
  const orders = rows.map(
    (row): BriefOrder => ({
      id: String(row.id),
      placedAt: text(row.placed_at),
      totalCents: soldCentsOf(row),
      fulfillmentStatus: text(row.fulfillment_status) ?? 'placed',
      paymentMethod: text(row.payment_method),
      buyerPaymentStatus: text(row.buyer_payment_status),
      itemCount: count(row.item_count),
      firstItemName: text(row.first_item_name),
    }),
  );
  // Later payments stand in the customer's ledger, not on the sale.
  const labelled = await withLinkedPaymentMoneyLabels(
    orders.map((order, at) => ({
      id: order.id,
      totalCents: count(rows[at]?.total_cents),
      unpaidShortSupplyCents: count(rows[at]?.total_cents) - order.totalCents,
      paymentMethod: order.paymentMethod,
      amountPaidCents: rows[at]?.amount_paid_cents == null ? null : count(rows[at].amount_paid_cents),
      storeFundsReceived: wordOf(rows[at]?.store_funds_status) === 'received',
      metadata: readRecord(rows[at]?.source),
      moneyStatusLabel: stopHubOrderMoneyLabel(order),
    })),
  );
  // Labels are matched by position, so rows, orders and labelled must keep the same order and
  // length.
  return orders.map((order, at) => ({ ...order, moneyLabel: labelled[at]?.moneyStatusLabel }));
}
