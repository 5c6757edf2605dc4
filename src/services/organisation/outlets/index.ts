// One outlet's configuration, for every screen that edits it.

export * from './closing';
export { FiscalPendingDisableError, persistGhanaFiscalCredentials } from './fiscal';
export { hydrateOutlet } from './hydrate-outlet';
export { loadOutletLibrary, type OutletLibrary } from './library';
export * from './listings';
export { loadMerchantOutlets, type OutletSummary } from './load-merchant-outlets';
export {
  fetchOnlineStockSources,
  getStorePayoutProfile,
  type OnlineStockSources,
  PayoutNumberChangedError,
} from './policies';
export { type OutletSaveInput, saveOutletConfiguration } from './save-outlet-configuration';
