import { create } from 'zustand';
import type { QuitReason } from '@/lib/session/quit-confirm';

export interface ElectronQuitConfirmState {
  visible: boolean;
  reasons: QuitReason[];
  /** More reasons are still being looked for. */
  loading: boolean;
  resolver: ((answer: boolean) => void) | null;
}

export interface ElectronQuitConfirmActions {
  /** Shows the dialog; resolves to true when the person wants to quit. */
  open(dialog: { reasons: QuitReason[]; loading?: boolean }): Promise<boolean>;
  updateReasons(reasons: QuitReason[], loading?: boolean): void;
  resolve(answer: boolean): void;
}

const HIDDEN: ElectronQuitConfirmState = { visible: false, reasons: [], loading: false, resolver: null };

export const useElectronQuitConfirmStore = create<ElectronQuitConfirmState & ElectronQuitConfirmActions>()(
  (set, get) => ({
    ...HIDDEN,

    open({ reasons, loading = false }) {
      const earlier = get().resolver;
      return new Promise((answer) => {
        // A second close request meets the open dialog: both get the one answer.
        const resolver = (isQuitting: boolean) => {
          earlier?.(isQuitting);
          answer(isQuitting);
        };
        set({ visible: true, reasons, loading, resolver });
      });
    },

    updateReasons(reasons, loading = false) {
      if (get().visible) set({ reasons, loading });
    },

    resolve(answer) {
      get().resolver?.(answer);
      set(HIDDEN);
    },
  }),
);
