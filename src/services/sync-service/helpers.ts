/**
 * What the outbox needs of services that themselves stand on it. Each hands its part over when it loads; a part that is
 * missing fails plainly where it is needed.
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
