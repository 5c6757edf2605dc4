import { useState } from 'react';

interface OpenRowRules {
  /** Opens by itself where list and detail stand side by side. Leave it out where a row only opens when pressed. */
  first?: string;
  isSplit: boolean;
  /** Without it a row stays open when it has left the list, as a debt does that is paid. */
  isThere?(id: string): boolean;
  /**
   * The text by which the list was searched. A new one that leaves the open row out closes it: whoever looks for a customer
   * must not take the money for the one who was open before. Text and rows are of one moment: a text that meets the rows
   * from before it counts as dealt with. Null where nothing is searched.
   */
  search: { text: string; finds(id: string): boolean } | null;
  /** For a screen that was opened on one row. */
  start?: string | null;
}

/** Which row of a list shows its detail. Only a press opens one over the list of a narrow window. */
export function useOpenRow({ first, isSplit, isThere, search, start = null }: OpenRowRules) {
  const [state, setState] = useState({ id: start, isPressed: start !== null });
  const [searched, setSearched] = useState('');
  if (search && search.text !== searched) {
    setSearched(search.text);
    const isLeftOut = isSplit && search.text !== '' && state.id !== null && !search.finds(state.id);
    if (isLeftOut) setState({ id: null, isPressed: false });
  }
  const isGone = state.id === null ? !state.isPressed : isThere?.(state.id) === false;
  if (isSplit && isGone && first !== undefined && first !== state.id) setState({ id: first, isPressed: false });
  return {
    id: isSplit || state.isPressed ? state.id : null,
    open: (id: string) => setState({ id, isPressed: true }),
    close: () => setState({ id: null, isPressed: true }),
  };
}
