import { useEffect, useState } from 'react';
import type { StoreApi } from 'zustand';
import { allDrawerOptions, type DrawerSection, isDrawerOptionActive } from './drawer-option';

export interface Surroundings {
  sections: readonly DrawerSection[];
  currentRoute: string;
  compact: boolean;
}

/** The groups that are open after a change: those around the current screen, and those that the person had opened. */
export function followSurroundings(open: readonly string[], { sections, currentRoute, compact }: Surroundings) {
  if (compact) return [];
  return allDrawerOptions(sections)
    .filter(({ key, children = [] }) =>
      children.some((child) => open.includes(key) || isDrawerOptionActive(child, currentRoute)),
    )
    .map(({ key }) => key);
}

/** Pages outside the tabs have a menu each. Beside the next page it stands as it was left. */
export type MenuMemory = StoreApi<{ open: readonly string[]; top: number }>;

export function useExpansion(surroundings: Surroundings, memory?: MenuMemory) {
  const { sections, currentRoute, compact } = surroundings;
  // By the keys alone: a badge that counts on must not open a group that the person has just closed.
  const seen = [compact, currentRoute, ...allDrawerOptions(sections).map(({ key }) => key)].join(' ');
  const [state, setState] = useState(() => ({
    seen,
    open: followSurroundings(memory?.getState().open ?? [], surroundings),
  }));
  if (state.seen !== seen) setState({ seen, open: followSurroundings(state.open, surroundings) });
  const { open } = state;
  useEffect(() => memory?.setState({ open }), [memory, open]);
  return {
    open,
    toggle: (key: string) =>
      setState({ seen, open: open.includes(key) ? open.filter((other) => other !== key) : [...open, key] }),
  };
}
