import { create } from 'zustand';

export interface NoticeButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

export interface Notice {
  /** Two may say the same. */
  id: number;
  title: string;
  message: string;
  /** In the order in which they are drawn. */
  buttons: readonly NoticeButton[];
  /** What closing the notice without a button does. Without it the notice can't be closed that way. */
  onDismiss?: () => void;
}

/**
 * What services have to tell the person at the till. They only put it here; the screen draws the first notice and
 * answers it with `answerNotice`.
 */
export const useNoticeStore = create<{ notices: readonly Notice[] }>()(() => ({ notices: [] }));

const OK: NoticeButton = { text: 'OK' };
let shownSoFar = 0;

/** Whoever shows a notice without buttons takes it away again, by answering the one that is given back. */
export function showNotice(notice: Omit<Notice, 'id' | 'buttons'> & { buttons?: readonly NoticeButton[] }): Notice {
  shownSoFar += 1;
  const shown: Notice = { id: shownSoFar, buttons: [OK], ...notice };
  useNoticeStore.setState(({ notices }) => ({ notices: [...notices, shown] }));
  return shown;
}

/** Takes the notice off the screen and runs the pressed button's action, or the dismissal's without one. */
export function answerNotice(notice: Notice, button?: NoticeButton): void {
  if (!useNoticeStore.getState().notices.includes(notice)) return;
  useNoticeStore.setState(({ notices }) => ({ notices: notices.filter((other) => other !== notice) }));
  (button ? button.onPress : notice.onDismiss)?.();
}
