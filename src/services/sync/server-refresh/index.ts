// Loads an outlet's stock or catalogue anew where the copy on this device may have gone its own way. The outbox calls
// these, so nothing here stands on it: unsent work is read from its table.

export { refreshCatalogFromServer } from './catalog';
export { noteDroppedChange, reloadCatalog, reloadCredit, reloadStock, runOwedReloads } from './owed';
export { refreshBalancesFromServer, refreshFloorInventoryFromServer, refreshStockFromServer } from './stock';
