import { useState } from 'react';

interface OpenRowRules {
  /** Opens by itself where list and detail stand side by side. Leave it out where a row only opens when pressed. */
  first?: string;
  isSplit: boolean;
  /**
   * Without it a row stays open when it has left the list, as a debt does that is paid. Give it for the time of a search:
   * whoever looks for a customer must not take the money for the one who was open before.
   */
  isThere?: ((id: string) => boolean) | false;
  /** For a screen that was opened on one row. */
  start?: string | null;
}

/** Which row of a list shows its detail. Only a press opens one over the list of a narrow window. */
export function useOpenRow({ first, isSplit, isThere, start = null }: OpenRowRules) {
  const [state, setState] = useState({ id: start, isPressed: start !== null });
  const isGone = state.id === null ? !state.isPressed : Boolean(isThere && !isThere(state.id));
  if (isSplit && isGone && first !== undefined && first !== state.id) setState({ id: first, isPressed: false });
  return {
    id: isSplit || state.isPressed ? state.id : null,
    open: (id: string) => setState({ id, isPressed: true }),
    close: () => setState({ id: null, isPressed: true }),
  };
}
