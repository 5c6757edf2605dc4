import { create } from 'zustand';
import { isMidSale } from './till';

/** What the assistant offers to mend. "manual" lets it find the trouble by itself. */
export type QuickFixKind =
  | 'manual'
  | 'update_app'
  | 'device_update'
  | 'repair_device'
  | 'upgrade_outlet'
  | 'wait_for_owner'
  | 'refresh_device'
  | 'storage_failed'
  | 'download_failed';

export interface QuickFixOpenOptions {
  /** It opens by itself, not because somebody tapped. */
  auto?: boolean;
  /** Opens even after it was closed, and during a sale. */
  hardBlock?: boolean;
  /** The outlet that is in trouble, where none is open. */
  storeId?: string;
}

export interface QuickFixState {
  visible: boolean;
  kind: QuickFixKind;
  storeId?: string;
  /** Somebody closed a fix: until the trouble is over nothing opens by itself again. */
  autoDismissed: boolean;
  /** Refreshing the page was tried in this browser tab. */
  refreshAttempted: boolean;
  /** A fix that wanted to open by itself and was held back; the header keeps offering it. */
  pendingAutoKind: QuickFixKind | null;
  openedAuto: boolean;

  open(kind: QuickFixKind, options?: QuickFixOpenOptions): void;
  /** A fix that opened by itself may reach the screen much later, after an unlock: a sale may be open by then. */
  holdBackIfMidSale(): void;
  clearPendingAutoKind(): void;
  dismiss(): void;
  /** The trouble is over. With `keepUserOpened`, an assistant that somebody opened stays on the screen. */
  resetAutoEpisode(options?: { keepUserOpened?: boolean }): void;
  markRefreshAttempted(): void;
}

/** How long a closed fix stays away, even when its trouble starts anew. */
export const QUICK_FIX_AUTO_COOLDOWN_MS = 30 * 60_000;

export const PENDING_ROW_KINDS: readonly QuickFixKind[] = [
  'upgrade_outlet',
  'wait_for_owner',
  'refresh_device',
  'repair_device',
];

const REFRESH_FLAG = 'pos:quick-fix-refresh-attempted';

/** The browser's memory of one tab; it may be missing or refuse. */
function tabStorage<T>(use: (storage: Storage) => T): T | null {
  try {
    return typeof sessionStorage === 'undefined' ? null : use(sessionStorage);
  } catch {
    return null;
  }
}

/** Until when a kind may not open by itself, in milliseconds. */
const heldOffUntil = new Map<QuickFixKind, number>();

export const useQuickFixStore = create<QuickFixState>()((set, get) => ({
  visible: false,
  kind: 'manual',
  autoDismissed: false,
  refreshAttempted: tabStorage((storage) => storage.getItem(REFRESH_FLAG)) === '1',
  pendingAutoKind: null,
  openedAuto: false,

  open(kind, { auto = false, hardBlock = false, storeId: named } = {}) {
    const { autoDismissed, visible, pendingAutoKind, storeId: known } = get();
    const storeId = named ?? (kind === pendingAutoKind ? known : undefined);
    if (!auto) {
      heldOffUntil.delete(kind);
      set({ storeId, visible: true, kind, pendingAutoKind: null, openedAuto: false, autoDismissed: false });
      return;
    }
    if (autoDismissed && !hardBlock) return;
    set({ storeId });
    if (visible) {
      set({ kind });
      return;
    }
    const isHeldBack = (heldOffUntil.get(kind) ?? 0) > Date.now() || isMidSale();
    if (isHeldBack && !hardBlock) set({ pendingAutoKind: kind });
    else set({ visible: true, kind, pendingAutoKind: null, openedAuto: true });
  },

  holdBackIfMidSale() {
    const { visible, openedAuto, kind } = get();
    if (visible && openedAuto && isMidSale()) set({ visible: false, openedAuto: false, pendingAutoKind: kind });
  },

  clearPendingAutoKind() {
    if (get().pendingAutoKind) set({ pendingAutoKind: null });
  },

  dismiss() {
    const { kind, openedAuto } = get();
    const isFix = kind !== 'manual';
    const openedByItself = isFix && openedAuto;
    if (openedByItself) heldOffUntil.set(kind, Date.now() + QUICK_FIX_AUTO_COOLDOWN_MS);
    set({
      visible: false,
      openedAuto: false,
      ...(isFix && { autoDismissed: true }),
      ...(openedByItself && { pendingAutoKind: kind }),
    });
  },

  resetAutoEpisode({ keepUserOpened = false } = {}) {
    tabStorage((storage) => storage.removeItem(REFRESH_FLAG));
    const { visible, openedAuto } = get();
    const stays = keepUserOpened && visible && !openedAuto;
    set({
      autoDismissed: false,
      refreshAttempted: false,
      pendingAutoKind: null,
      ...(!stays && { visible: false, kind: 'manual', openedAuto: false }),
    });
  },

  markRefreshAttempted() {
    tabStorage((storage) => storage.setItem(REFRESH_FLAG, '1'));
    set({ refreshAttempted: true });
  },
}));

export function openQuickFixAssistant(kind: QuickFixKind = 'manual', options?: QuickFixOpenOptions): void {
  useQuickFixStore.getState().open(kind, options);
}
