export {
  assignFieldStock,
  createFieldStock,
  deleteFieldStock,
  holderOfUnsettledVan,
  isFieldStockConfirmError,
  isFieldStockUnsettledError,
  listFieldStock,
  unassignFieldStock,
  type VanInventoryRow,
} from './field-stock';
export {
  adoptPushedVanSettlement,
  fetchOwnVanCount,
  previewOwnVanCount,
  queueOwnVanCount,
  readFieldHomeVanCount,
  readRenderAccount,
  refreshOwnVanCount,
} from './own-count';
export { approveVanCount, listVanCounts, sendVanCountBack, type VanCountReview } from './reviews';
export { loadVanSettleDraft, readCountAgain } from './settle-draft';
export { forceReleaseVan, previewVanSettlement, settleVan } from './settlements';
