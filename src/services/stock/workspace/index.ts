export * from './context';
export { createLiveSnapshot, type LiveSnapshot, type LiveSnapshotState } from './live-snapshot';
export * from './opening';
export { liveQtyAt } from './read-balances';
export { loadSnapshot } from './snapshot';
export * from './writes';
