import type { ViewStyle } from 'react-native';
import { KIT_MASTER_PANE_WIDTH, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';

/** List screens split early, with a list of this width. */
export const PATTERN_B_SPLIT_MIN = KIT_WIDE_BREAKPOINT;
export const PATTERN_B_MASTER_WIDTH = KIT_MASTER_PANE_WIDTH;
/** Hand this to the shell where the list was given these widths. */
export const PATTERN_B = {
  splitMinWidth: PATTERN_B_SPLIT_MIN,
  masterFixedWidth: PATTERN_B_MASTER_WIDTH,
  resizable: false,
} as const;
/** The most a narrow detail pane takes. */
export const MASTER_DETAIL_NARROW_MAX = 420;

export const DEFAULT_SPLIT_MIN = 1024;
export const DEFAULT_MASTER_SHARE = 0.5;
export const SPLIT_PANE_MIN_WIDTH = 240;
export const SPLIT_RESIZE_HIT_WIDTH = 16;

/** On a row too narrow for both least widths, neither pane gives up more than this leaves it. */
const LEAST_SHARE = 0.45;
const MASTER_WIDTH = { share: 0.46, min: 440, max: 640 };
const LEAST_DETAIL_WIDTH = 280;

const isShare = (value: unknown): value is number => typeof value === 'number' && value > 0 && value < 1;
const hold = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

export function shouldSplitMasterDetail(width: number, minWidth = DEFAULT_SPLIT_MIN): boolean {
  return width >= minWidth;
}

export function resolveDefaultMasterShare(share?: number | null): number {
  return isShare(share) ? share : DEFAULT_MASTER_SHARE;
}

export function resolveSplitPaneFlex(share?: number | null): { master: number; detail: number } | undefined {
  return isShare(share) ? { master: share, detail: 1 - share } : undefined;
}

/** What the two panes divide: the row without the divider. */
export const usableWidth = (splitWidth: number) => Math.max(1, splitWidth - SPLIT_RESIZE_HIT_WIDTH);

/** The list's part of the row, held so that both panes stay usable. */
export function clampMasterShare(share: number, splitWidth: number, minPaneWidth = SPLIT_PANE_MIN_WIDTH): number {
  if (!(splitWidth > 0) || !Number.isFinite(share)) return DEFAULT_MASTER_SHARE;
  const low = Math.min(LEAST_SHARE, minPaneWidth / usableWidth(splitWidth));
  return hold(share, low, 1 - low);
}

export interface PaneRules {
  resizable: boolean;
  /** The list's part of the row as it stands now. */
  share: number;
  masterShare?: number;
  masterFixedWidth?: number;
  detailMaxWidth?: number;
  /** 0 until it is measured. */
  rowWidth: number;
}

type Panes = { master: ViewStyle; detail: ViewStyle };

const REST: ViewStyle = { flex: 1 };
const part = (flexGrow: number): ViewStyle => ({ flexGrow, flexShrink: 1, flexBasis: 0 });

export function resolvePaneStyles(rules: PaneRules): Panes {
  const { resizable, share, masterShare, masterFixedWidth = 0, detailMaxWidth = 0, rowWidth } = rules;
  if (!resizable && masterFixedWidth > 0) return { master: { width: masterFixedWidth }, detail: REST };

  const flex = resolveSplitPaneFlex(resizable ? share : masterShare);
  if (flex) return { master: part(flex.master), detail: part(flex.detail) };

  if (detailMaxWidth > 0) {
    const room = Math.max(LEAST_DETAIL_WIDTH, rowWidth - MASTER_WIDTH.min);
    return { master: REST, detail: { width: rowWidth ? Math.min(detailMaxWidth, room) : detailMaxWidth } };
  }
  const width = hold(Math.round(rowWidth * MASTER_WIDTH.share), MASTER_WIDTH.min, MASTER_WIDTH.max);
  return { master: { width }, detail: REST };
}
