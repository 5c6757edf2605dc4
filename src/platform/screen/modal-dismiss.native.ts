import { BackHandler } from 'react-native';
import type { HeldModal } from './modal-dismiss';

export type { HeldModal } from './modal-dismiss';

/** Takes the Back button for as long as the modal is open; the screen behind it never sees the press. */
export function holdModal({ dismiss }: HeldModal): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    dismiss();
    return true;
  });
  return () => subscription.remove();
}

export const closeOpenModals = async (): Promise<boolean> => true;

export function absorbVacantModalHistorySlot(): void {}

export function afterModalHistory(action: () => void): void {
  action();
}
