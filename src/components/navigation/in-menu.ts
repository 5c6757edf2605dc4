import { createContext, use } from 'react';
import { LayerContext } from '@/components/overlays/layer-context';

/** The addresses in the menu that stands around the screens. The frame that draws the menu gives them, each as `normalizeNavPath` has it. */
export const MenuPlacesContext = createContext<ReadonlySet<string>>(new Set());

/** Each navigator says it for its screens. */
export const InMenuContext = createContext(false);

/** A screen that the menu leads to needs no way back. What lies over it, as a sheet does, has one all the same. */
export function useIsInMenu(): boolean {
  const isInMenu = use(InMenuContext);
  const isOnPage = use(LayerContext) === null;
  return isInMenu && isOnPage;
}
