import { lazy, type ReactNode, Suspense, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { MenuPlacesContext } from '@/components/navigation/frame-menu';
import { useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { useThemeColor } from '@/theme/theme-store';
import { useOpenWorkspace } from './use-open-workspace';

/** Comes with the workspace: nobody waits for it before signing in. */
const MenuBesidePage = lazy(async () => ({ default: (await import('./MenuBesidePage')).MenuBesidePage }));

/** Pages of the open outlet that stand outside its tabs. Wizards and tables that need the whole window aren't among them. */
const BESIDE_MENU =
  /^(store|partners|categories|sync|printer-settings|settings\/.+|customer\/.+|timeline\/.+|product\/\[id\].*)$/;

export const keepsTillMenu = (routeName: string): boolean => BESIDE_MENU.test(routeName);

/**
 * On a wide window the menu stays where it is, whichever page it leads to. The page keeps its place in the tree with and
 * without a menu: a navigator that is built anew loses the address it was opened at.
 */
export function BesideTillMenu({ children }: { children: ReactNode }) {
  const colors = useThemeColor();
  const storeId = useOpenWorkspace();
  const hasMenu = !useShowsFloatingTabBar() && storeId !== null;
  const screens = useRef<View>(null);
  const [places, setPlaces] = useState('');
  return (
    <View style={[styles.frame, { backgroundColor: colors.backgroundSoft }]}>
      {hasMenu ? (
        <Suspense fallback={null}>
          <MenuBesidePage storeId={storeId} screens={screens} onPlaces={setPlaces} />
        </Suspense>
      ) : null}
      <View ref={screens} tabIndex={-1} style={styles.screens}>
        <MenuPlacesContext value={new Set(hasMenu ? places.split('\n') : [])}>{children}</MenuPlacesContext>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row' },
  screens: { flex: 1, minWidth: 0, outlineOffset: -3 },
});
