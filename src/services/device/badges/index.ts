/*
 * Defines the figures shown on the frame, each as a rule for the loader: how to count and which
 * events make the count stale. The loader keeps one counter for each subject, runs the count and
 * tells the followers when the value differs. A badge without isChangedBy is counted anew only by
 * its interval, by a change of the app's state or on request.
 */
import { withLocalDb } from '@/db';
import type { OwnerBookScope } from '@/lib/customers/owner-book';
import { getBusinessKycSummary } from '@/services/catalog/business-api-service/business-profile';
import { queryStoreOutstandingCredit } from '@/services/customers/directory';
import { checkUnreadMessages } from '@/services/messages/unread-messages';
import { countOpenChequesForStore } from '@/services/receivables/cheques/list';
import { countFulfilmentPipeline } from '@/services/sales/records/summaries';
import { syncService } from '@/services/sync/outbox';
import { defineBadge, inTables } from './loader';
import { countStockAlerts } from './stock-alerts';

export type { Badge } from './loader';

/**
 * The count also takes the changes that the loader collected, so a sale costs a look at its own
 * products, not at the whole catalogue.
 */
export const stockBadge = defineBadge({
  name: 'stock alerts',
  count: countStockAlerts,
  isChangedBy: inTables('inventory', 'inventory_balances', 'products'),
});

export const ordersBadge = defineBadge({
  name: 'open orders',
  count: countFulfilmentPipeline,
  isChangedBy: inTables('transactions', 'transaction_items', 'orders', 'order_items', 'sales', 'sale_items'),
  afterSync: true,
});

export const chequesBadge = defineBadge({
  name: 'open cheques',
  count: countOpenChequesForStore,
  isChangedBy: inTables('credit_transactions'),
});

export const debtorsBadge = defineBadge({
  name: 'debtors',
  // The loader's key is the subject as JSON, so each bookScope has its own counter. Followers and
  // readers must name the properties in the same order to meet at the same one.
  count: async ({ storeId, bookScope }: { storeId: string; bookScope?: OwnerBookScope }) =>
    (await queryStoreOutstandingCredit(storeId, bookScope)).debtorCount,
  isChangedBy: inTables('credit_transactions', 'customers'),
});

/** Of the whole device; the outlet only starts it anew. */
export const outboxBadge = defineBadge({
  name: 'waiting changes',
  count: (_storeId: string) => syncService.getSummary(),
  // Any local write may add to the outbox, whatever its table, so the tables are not looked at.
  isChangedBy: ({ source }) => source === 'local-write',
  afterSync: true,
  everyMs: 15_000,
});

/** Of the outlet alone, as the list of them is. */
export const reviewBadge = defineBadge({
  name: 'changes to review',
  count: async (storeId: string) => (await syncService.getSummaryForStore(storeId)).needsReview,
  isChangedBy: ({ source }) => source === 'local-write',
  afterSync: true,
  everyMs: 15_000,
});

/** Gives the urgent message that has just come; the count itself is kept in the message store. */
export const messagesBadge = defineBadge({ name: 'unread messages', count: checkUnreadMessages });

export const brandingBadge = defineBadge({
  name: 'branding',
  count: (storeId: string) =>
    withLocalDb((db) =>
      db.getFirstAsync<Record<'merchant_id' | 'logo_url' | 'banner_image_url', string | null>>(
        'SELECT merchant_id, logo_url, banner_image_url FROM stores WHERE id = ? LIMIT 1',
        [storeId],
      ),
    ),
  isChangedBy: inTables('stores'),
});

export const verificationBadge = defineBadge({
  name: 'verification',
  // The subject here is the merchant, not the outlet.
  count: async (merchantId: string) => {
    // A failure becomes null and so an answer, isOpen false. The loader therefore does not keep
    // the earlier value as it does when a count rejects.
    const summary = await getBusinessKycSummary(merchantId, { suppressPermissionDenied: true }).catch(() => null);
    return { isOpen: summary !== null && !['approved', 'pending'].includes(summary.kyc_status) };
  },
});
