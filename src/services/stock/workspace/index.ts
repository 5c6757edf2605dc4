export * from './context';
export * from './kept-documents';
export { createLiveSnapshot } from './live-snapshot';
export * from './opening';
export { liveQtyAt } from './read-balances';
export { type ProductPicture, readProductPicture } from './read-products';
export * from './receive';
export { loadSnapshot } from './snapshot';
export * from './transfer';
export {
  readUnfinishedTransfer,
  type TransferInput,
  UNFINISHED_TRANSFER,
  type UnfinishedTransfer,
} from './unfinished-transfer';
export * from './writes';
