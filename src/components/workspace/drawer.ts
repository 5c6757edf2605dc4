import { createContext, useContext } from 'react';

export interface Drawer {
  openDrawer(): void;
}

/** Without the outlet's frame around it, a screen has no drawer to open. */
export const DrawerContext = createContext<Drawer>({ openDrawer: () => {} });

export function useDrawer(): Drawer {
  return useContext(DrawerContext);
}
