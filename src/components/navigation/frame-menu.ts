import { createContext, type ReactNode, use } from 'react';
import { LayerContext } from '@/components/overlays/layer-context';

/** A frame around screens puts the button of its menu here while the menu itself is out of sight. */
export const FrameMenuContext = createContext<ReactNode>(null);

/** Every page head ends with it. What lies over the page, as a sheet does, has no use for it. */
export function FrameMenuButton(): ReactNode {
  const button = use(FrameMenuContext);
  return use(LayerContext) === null ? button : null;
}
