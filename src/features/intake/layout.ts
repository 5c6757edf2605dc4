/*
 * Turns the mode and the measured sizes into one set of layout decisions, without any state.
 */
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { WORKBENCH_WIDE } from './kit/wide';

export interface IntakeLayout {
  chromeMode: 'wizard' | 'classic';
  viewport: 'phone' | 'tablet' | 'desktop';
  wideTable: boolean;
  wideShell: boolean;
  phone: boolean;
  compactHeight: boolean;
  /** Too low for a head that stays: it scrolls away with the rows. */
  scrollHeaderWithSheet: boolean;
  footerOwner: 'wizard' | 'workbench';
  showSheetDraftTitle: boolean;
}

const PHONE_BELOW = 600;
const LOW_WINDOW = 760;

/** A height of 0 isn't known yet. */
export function resolveIntakeLayout(window: {
  wizardMode: boolean;
  width: number;
  height: number;
  /**
   * Once it is above 0 it alone decides whether the head scrolls: 500 here keeps the head in place
   * even in a window 570 high.
   */
  workbenchHeight?: number;
}): IntakeLayout {
  const { wizardMode, width, height, workbenchHeight = 0 } = window;
  // A width of 599 is a phone, 600 a tablet and 1100 a desktop. A phone doesn't count as compact
  // in height, however low it is.
  const phone = width < PHONE_BELOW;
  const wideTable = width >= WORKBENCH_WIDE;
  return {
    chromeMode: wizardMode ? 'wizard' : 'classic',
    viewport: phone ? 'phone' : wideTable ? 'desktop' : 'tablet',
    wideTable,
    wideShell: width >= KIT_WIDE_BREAKPOINT,
    phone,
    compactHeight: !phone && height > 0 && height <= LOW_WINDOW,
    scrollHeaderWithSheet: workbenchHeight > 0 ? workbenchHeight < 420 : height > 0 && height < 580,
    footerOwner: wizardMode ? 'wizard' : 'workbench',
    showSheetDraftTitle: !wizardMode,
  };
}
