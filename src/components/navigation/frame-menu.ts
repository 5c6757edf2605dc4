import { createContext, type ReactNode, use } from 'react';
import { LayerContext } from '@/components/overlays/layer-context';

/** A frame around screens puts the button of its menu here while the menu itself is out of sight. */
export const FrameMenuContext = createContext<ReactNode>(null);

/** The addresses that a frame's menu leads to, as `normalizeNavPath` has them. Each frame gives its own. */
export const MenuPlacesContext = createContext<ReadonlySet<string>>(new Set());

/** Each navigator says it for its screens. */
export const InMenuContext = createContext(false);

/** A screen that the menu leads to shows no way back. What lies over it, as a sheet does, has one all the same. */
export function useIsInMenu(): boolean {
  const isInMenu = use(InMenuContext);
  return use(LayerContext) === null && isInMenu;
}

/** Every page head ends with it. What lies over the page, as a sheet does, has no use for it. */
export function FrameMenuButton(): ReactNode {
  const button = use(FrameMenuContext);
  return use(LayerContext) === null ? button : null;
}
