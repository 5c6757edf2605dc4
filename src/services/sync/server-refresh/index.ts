// Loads a part of an outlet anew where the copy on this device may have gone its own way. The outbox calls these, so
// nothing here stands on it: unsent work is read from its table.

export { refreshCatalogFromServer } from './catalog';
export { noteDroppedChange, refreshCreditFromServer, reloadAfterDroppedRow, runOwedReloads } from './owed';
export { reloadOwed } from './reload';
export { refreshBalancesFromServer, refreshFloorInventoryFromServer, refreshStockFromServer } from './stock';
