import { useIsFocused, usePathname } from 'expo-router';
import { type ReactNode, use, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { InFrontContext, useIsInFront } from '@/components/data/in-front';
import { useScansAhead } from '@/components/shortcuts/use-unsold-scans';
import { normalizeNavPath } from '@/lib/navigation/paths';
import { InMenuContext, MenuPlacesContext } from './frame-menu';

/** The address of the screen itself, also once another one stands before it. */
function useOwnPath(isInFront: boolean): string {
  const shown = usePathname();
  const [path, setPath] = useState(shown);
  if (isInFront && path !== shown) setPath(shown);
  return isInFront ? shown : path;
}

function InFront({ children }: { children: ReactNode }) {
  const isNavigatorInFront = useIsInFront();
  const isFocused = useIsFocused();
  const isInFront = isNavigatorInFront && isFocused;
  const isInMenu = use(MenuPlacesContext).has(normalizeNavPath(useOwnPath(isInFront)));
  const frame = useRef<View>(null);
  // Nothing stands in it until the screen's code has come.
  useScansAhead(() => isInFront && frame.current instanceof Element && frame.current.childElementCount === 0);
  // In a browser Tab would go through the screens behind as well.
  const inert = { inert: !isInFront };
  return (
    <InFrontContext value={isInFront}>
      <InMenuContext value={isInMenu}>
        <View ref={frame} {...inert} style={styles.noBox}>
          {children}
        </View>
      </InMenuContext>
    </InFrontContext>
  );
}

const styles = StyleSheet.create({ noBox: { display: 'contents' } });

/** A navigator's `screenLayout`: tells each screen whether it is the one in sight, and whether the menu leads to it. */
export const withInFront = ({ children }: { children: ReactNode }) => <InFront>{children}</InFront>;
