import type { ServerRow } from '@/lib/server-row';
import type { OutboxOperation } from '@/lib/sync/outbox-row';

/**
 * What the outbox needs of services that themselves stand on it. Each hands its part over when it loads; a part that is
 * missing fails plainly where it is needed. Whatever settles a refusal may be asked twice for the same record, when the
 * application ended before the outbox row was marked: the second time it changes nothing.
 *
 * Nothing is handed over in the running application: each of these becomes a plain import, which is there on every road,
 * and this file goes with the last. That makes no circle while the function keeps clear of `sync-service` and of the
 * `index.ts` of `store`: `customers/credit-reload.ts` shows how (`store/envelope`, `local-store/…`, `db/outbox-sql`).
 */
export interface OutboxHelpers {
  /** Each loads the outlet's data of one kind anew from the server, whatever was loaded lately. */
  reloadBalances(storeId: string): Promise<StockReload>;
  reloadFloorStock(storeId: string): Promise<StockReload>;
  reloadCatalog(storeId: string): Promise<unknown>;
  /**
   * Settles a payment's share on a sale that the server refused: its own copy is taken over where it sent one; a new
   * share is taken back, and the money stays on the customer's account.
   */
  settleRefusedAllocation(allocationId: string, refusal: RefusedAllocation): Promise<unknown>;
  /** The same for a payment's share on the customer's earlier balance. */
  settleRefusedBalanceAllocation(allocationId: string, refusal: RefusedAllocation): Promise<unknown>;
  /** The money of a share stays on the customer's account instead. */
  keepAllocationAsCredit(allocationId: string): Promise<unknown>;
  /** Deletes a share for the server's version of it, which the next pull brings. */
  discardAllocation(allocationId: string): Promise<unknown>;
  /** Brings the paid state of sales in line with the shares that still pay them. */
  refreshSalePaidState(storeId: string, saleIds: readonly string[]): Promise<unknown>;
  /** Takes back what a return moved here, after the server refused it for good. */
  compensateRejectedReturn(returnId: string, reason: string): Promise<unknown>;
}

export interface RefusedAllocation {
  operation: OutboxOperation;
  serverRow?: ServerRow;
}

export interface StockReload {
  skipReason?: string | null;
}

const helpers: Partial<OutboxHelpers> = {};

export function provideOutboxHelpers(provided: Partial<OutboxHelpers>): void {
  Object.assign(helpers, provided);
}

export function outboxHelper<Name extends keyof OutboxHelpers>(name: Name): OutboxHelpers[Name] {
  const helper = helpers[name];
  if (!helper) throw new Error(`The service that offers ${name} is not loaded`);
  return helper;
}
