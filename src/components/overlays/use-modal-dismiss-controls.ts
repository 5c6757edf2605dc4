import { useEffect, useEffectEvent, useState } from 'react';
import { holdModal } from '@/platform/screen/modal-dismiss';

export { absorbVacantModalHistorySlot } from '@/platform/screen/modal-dismiss';

export interface ModalDismissOptions {
  visible: boolean;
  onDismiss: () => void;
  /** The modal is busy: it stays, and so does the screen behind it. */
  disabled?: boolean;
  closeOnEscape?: boolean;
  closeOnBrowserBack?: boolean;
  /** Not a modal but the page under them. */
  isPage?: boolean;
}

const newModalId = () =>
  `modal-${Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36)).join('')}`;

/** Closes a modal by what lies outside it: the Back button, and in a browser Escape and its own Back. */
export function useModalDismissControls({
  visible,
  onDismiss,
  disabled = false,
  closeOnEscape = true,
  closeOnBrowserBack = true,
  isPage = false,
}: ModalDismissOptions): void {
  const [id] = useState(newModalId);
  const dismiss = useEffectEvent(() => {
    if (!disabled) onDismiss();
  });
  useEffect(() => {
    if (!visible) return;
    return holdModal({ id, dismiss: () => dismiss(), closeOnEscape, closeOnBrowserBack, isPage });
  }, [visible, id, closeOnEscape, closeOnBrowserBack, isPage]);
}
