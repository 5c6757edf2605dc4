export { DetailCard, DetailFrame } from './DetailCard';
export { MasterDetailResizeHandle } from './MasterDetailResizeHandle';
export { MASTER_DETAIL_SPLIT_STORAGE_KEY, MasterDetailShell, useMasterDetailSplit } from './MasterDetailShell';
export {
  clampMasterShare,
  DEFAULT_MASTER_SHARE,
  MASTER_DETAIL_NARROW_MAX,
  PATTERN_B,
  PATTERN_B_MASTER_WIDTH,
  PATTERN_B_SPLIT_MIN,
  resolveDefaultMasterShare,
  resolveSplitPaneFlex,
  SPLIT_PANE_MIN_WIDTH,
  SPLIT_RESIZE_HIT_WIDTH,
  shouldSplitMasterDetail,
} from './split-share';
export { useOpenRow } from './use-open-row';
