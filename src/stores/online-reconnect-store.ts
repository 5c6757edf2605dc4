import { create } from 'zustand';

interface OnlineReconnect {
  /** The server answers again and asks who is at this till. */
  isOffered: boolean;
  isOpen: boolean;
  open(): void;
  dismiss(): void;
}

/** The prompt for the passcode that takes a till online again. It never opens by itself. */
export const useOnlineReconnectStore = create<OnlineReconnect>()((set) => ({
  isOffered: false,
  isOpen: false,
  open: () => set({ isOpen: true }),
  dismiss: () => set({ isOpen: false }),
}));

export function offerOnlineReconnect(isOffered: boolean): void {
  if (useOnlineReconnectStore.getState().isOffered !== isOffered) useOnlineReconnectStore.setState({ isOffered });
}
