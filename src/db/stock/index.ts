export {
  applyIncomingStockAuthority,
  BALANCES_STOCK_AUTHORITY,
  LEGACY_STOCK_AUTHORITY,
  readStockAuthority,
  resolveIncomingStockAuthority,
  type StockAuthority,
  writeStockAuthority,
} from './authority';
export {
  CANONICAL_FLOOR_STOCK_EXPR,
  countLocalInventoryRows,
  FLOOR_LOCATION_CODE,
  findFloorLocationId,
  floorLocationMatchSql,
  floorStockJoinsSql,
  isFloorLocation,
  outletFloorStockBinds,
  readLocalProductFloorStock,
  sumLocalInventoryQuantity,
} from './floor';
export {
  checkFloorTotals,
  checkLocationBalances,
  countLedgerInventoryMismatch,
  type FloorMovement,
  getLatestFloorLedgerSnapshot,
  type LedgerCheck,
  type ReconcileResult,
  readLatestFloorMovements,
  reconcileAllFloorInventoryFromLedger,
  reconcileFloorInventoryFromLedger,
  reconcileLocationBalancesFromLedger,
} from './ledger';
export {
  hasStockOutboxStillSending,
  type PendingStock,
  type PendingStockDelta,
  readPendingStock,
  readPendingStockDeltas,
  sumOpenFloorStockDelta,
  sumPendingStockDelta,
  sumPendingStockDeltaFor,
} from './pending-deltas';
export {
  clearStockReloadOwed,
  markStockReloadOwed,
  noteResentSaleStockReload,
  readStockReloadOwed,
} from './reload-owed';
export { servesOutletSql } from './warehouses';
