import { createContext, type Dispatch, type ReactNode, type SetStateAction, use, useLayoutEffect } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import type { MerchantMenuMode } from '@/stores/merchant-shell-store';

/** What a page says of itself. Without a title it has the one of its address. */
export interface MerchantPageHeaderValue {
  eyebrow?: string;
  title?: string;
  subtitle?: string;
  /** Stands at the right and never shrinks. */
  right?: ReactNode;
  /** In place of one step back, which a page of the menu doesn't show; null for a page that nothing lies behind. */
  onBack?: (() => void) | null;
}

export interface MerchantShellValue {
  openMenu(): void;
  closeMenu(): void;
  toggleRail(): void;
  railCollapsed: boolean;
  isWide: boolean;
  setPageHeader: Dispatch<SetStateAction<MerchantPageHeaderValue | null>>;
  chromeMode: MerchantMenuMode;
  setMenuModePreference(mode: MerchantMenuMode): void;
  outletCount: number;
  pendingInvitations: number;
  /** For whoever adds or closes an outlet. */
  refreshChromeHints(): Promise<void>;
}

export const MerchantShellContext = createContext<MerchantShellValue | null>(null);

/** Apart from the rest, so that a page which declares its header isn't drawn anew by the header it declared. */
export const PageHeaderSlotContext = createContext<MerchantShellValue['setPageHeader'] | null>(null);

export const useMerchantShellOptional = (): MerchantShellValue | null => use(MerchantShellContext);

export function useMerchantShell(): MerchantShellValue {
  const shell = use(MerchantShellContext);
  if (!shell) throw new Error('useMerchantShell must be used within MerchantShell');
  return shell;
}

/** Fills the header of the Control Centre while the page is in front. Outside the shell it does nothing. */
export function useMerchantPageHeader(header: MerchantPageHeaderValue): void {
  const setPageHeader = use(PageHeaderSlotContext);
  const isInFront = useIsInFront();
  useLayoutEffect(() => {
    if (!setPageHeader || !isInFront) return;
    setPageHeader(header);
    // The next page may have set its own by now.
    return () => setPageHeader((shown) => (shown === header ? null : shown));
  }, [header, isInFront, setPageHeader]);
}
