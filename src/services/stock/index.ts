export * from './agent-bag-service';
export * from './inventory-list';
export * from './levels';
export * from './movements';
export * from './places';
export { applyServerLocationBalance, recordInventoryAdjustmentLedger } from './server-balance';
