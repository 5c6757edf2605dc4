export interface HeldModal {
  id: string;
  /** Asked to close. A modal that is busy stays. */
  dismiss: () => void;
  closeOnEscape: boolean;
  closeOnBrowserBack: boolean;
  /** It holds the page itself: whatever lies over that closes first, also what was opened before. */
  isPage?: boolean;
}

/** Until the screen has drawn that something was closed. */
const CLOSING_MS = 20;

/** The last one lies on top. */
export const open: HeldModal[] = [];

const watchers = new Set<() => void>();

export function watchModals(onChange: () => void): () => void {
  watchers.add(onChange);
  return () => void watchers.delete(onChange);
}

const tell = () => {
  for (const onChange of watchers) onChange();
};

/** False when others lie over it: those that were open before a page came. */
export function addModal(modal: HeldModal): boolean {
  const above = modal.isPage ? open.findIndex(({ isPage }) => !isPage) : -1;
  open.splice(above < 0 ? open.length : above, 0, modal);
  tell();
  return above < 0;
}

export const isInDialog = (): boolean => open.some(({ isPage }) => !isPage);

export function removeModal(modal: HeldModal): void {
  open.splice(open.indexOf(modal), 1);
  tell();
}

/** Closes all that lies over the page, as its own Back would. False when something stays, as it is busy or asks first. */
export async function closeOpenModals(): Promise<boolean> {
  // A sheet with several steps closes one at a time.
  for (let steps = 0; steps < 8 && open.length > 0; steps += 1) {
    const top = open.at(-1);
    top?.dismiss();
    await new Promise((resolve) => setTimeout(resolve, CLOSING_MS));
    const question = open.at(-1);
    // Asked anew with each step, it could be left on the screen.
    if (top && question !== top && open.includes(top)) {
      question?.dismiss();
      return false;
    }
  }
  return open.length === 0;
}
