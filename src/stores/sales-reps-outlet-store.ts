import { create } from 'zustand';
import { useAuthStore } from './auth-store';

/** Whether the server refused field sales at the open outlet. */
export const useSalesRepsOutletStore = create<{ isUnavailable: boolean }>()(() => ({ isUnavailable: false }));

export function flagSalesRepsOutletUnavailableFromApi(): void {
  useSalesRepsOutletStore.setState({ isUnavailable: true });
}

export function resetSalesRepsOutletUnavailableFromApi(): void {
  useSalesRepsOutletStore.setState({ isUnavailable: false });
}

/** Calls the listener at once with the present answer, then at every change. */
export function subscribeSalesRepsOutletUnavailable(listener: (isUnavailable: boolean) => void): () => void {
  listener(useSalesRepsOutletStore.getState().isUnavailable);
  return useSalesRepsOutletStore.subscribe(({ isUnavailable }, before) => {
    if (isUnavailable !== before.isUnavailable) listener(isUnavailable);
  });
}

// The refusal was about the outlet that is left here.
useAuthStore.subscribe(({ currentStoreId }, before) => {
  if (currentStoreId !== before.currentStoreId) resetSalesRepsOutletUnavailableFromApi();
});
