import type { IconName } from '@/components/base/Icon';
import type { AnchoredMenuItem } from '@/components/kit/AnchoredMenu';

export interface PageHeaderAction {
  key: string;
  label: string;
  icon: IconName;
  onPress: () => void;
  disabled?: boolean;
  /** Busy: shows a spinner and takes no presses. */
  loading?: boolean;
  /** Switched on, such as an open filter panel. */
  active?: boolean;
  /** The one that matters most on this screen. */
  primary?: boolean;
  badgeCount?: number;
}

export interface PageHeaderExportMenu {
  items: readonly AnchoredMenuItem[];
  isLoading?: boolean;
}

export interface PageHeaderOverflow {
  actions?: readonly PageHeaderAction[];
  exportMenu?: PageHeaderExportMenu;
}

const countOf = ({ badgeCount = 0 }: PageHeaderAction) => Math.max(0, badgeCount);

/** The screen says whether its header is tight; there is no threshold besides. */
export function shouldCollapsePageHeaderActions(compact: boolean): boolean {
  return compact;
}

export function pageHeaderOverflowBadgeCount(actions: readonly PageHeaderAction[] = []): number {
  return actions.reduce((sum, action) => sum + countOf(action), 0);
}

export function collectPageHeaderOverflowItems({ actions = [], exportMenu }: PageHeaderOverflow): AnchoredMenuItem[] {
  const own = actions.map((action): AnchoredMenuItem => {
    const count = countOf(action);
    return {
      key: action.key,
      label: count > 0 ? `${action.label} (${count})` : action.label,
      icon: action.icon,
      onPress: action.onPress,
      disabled: Boolean(action.disabled || action.loading),
    };
  });
  const exports = (exportMenu?.items ?? []).map(
    (item): AnchoredMenuItem => ({
      key: `export:${item.key}`,
      label: item.label,
      icon: item.icon ?? 'download-outline',
      onPress: item.onPress,
      disabled: Boolean(exportMenu?.isLoading),
    }),
  );
  return [...own, ...exports];
}
