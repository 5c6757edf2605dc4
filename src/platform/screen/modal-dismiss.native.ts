import { BackHandler } from 'react-native';
import { addModal, type HeldModal, removeModal } from './open-modals';

export { closeOpenModals, type HeldModal } from './open-modals';

/** Takes the Back button for as long as the modal is open; the screen behind it never sees the press. */
export function holdModal(modal: HeldModal): () => void {
  addModal(modal);
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    modal.dismiss();
    return true;
  });
  return () => {
    removeModal(modal);
    subscription.remove();
  };
}

export function absorbVacantModalHistorySlot(): void {}

export function afterModalHistory(action: () => void): void {
  action();
}
