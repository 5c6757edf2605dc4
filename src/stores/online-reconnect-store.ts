import { create } from 'zustand';

/** The prompt for the passcode that takes a till online again. */
export const useOnlineReconnectStore = create<{ isOpen: boolean; open(): void; dismiss(): void }>()((set) => ({
  isOpen: false,
  open: () => set({ isOpen: true }),
  dismiss: () => set({ isOpen: false }),
}));
