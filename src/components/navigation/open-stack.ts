import { normalizeNavPath } from '@/lib/navigation/paths';

/** What a navigator tells of itself, as far as it is asked here. */
interface NavigatorState {
  type?: string;
  index?: number;
  routes: readonly { name: string; state?: NavigatorState }[];
}

/** Whether the group of screens that is open has this one below or in front already: then one goes back to it. */
export function isInOpenStack(root: NavigatorState | undefined, href: string): boolean {
  const [group = '', screen = 'index'] = normalizeNavPath(href).split('/').slice(1);
  let state = root;
  while (state) {
    const open: NavigatorState['routes'][number] | undefined = state.routes[state.index ?? state.routes.length - 1];
    if (open?.name === group && open.state?.type === 'stack')
      return open.state.routes.some(({ name }) => name === screen);
    state = open?.state;
  }
  return false;
}
