import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { MenuPlacesContext } from '@/components/navigation/frame-menu';
import { useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { useThemeColor } from '@/theme/theme-store';
import { TillRail, useTillMenu } from './TillRail';
import { useOpenWorkspace } from './use-open-workspace';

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
      {hasMenu ? <Menu storeId={storeId} screens={screens} onPlaces={setPlaces} /> : null}
      <View ref={screens} tabIndex={-1} style={styles.screens}>
        <MenuPlacesContext value={new Set(hasMenu ? places.split('\n') : [])}>{children}</MenuPlacesContext>
      </View>
    </View>
  );
}

interface MenuProps {
  storeId: string;
  screens: RefObject<View | null>;
  /** The addresses in it, a line each. */
  onPlaces(places: string): void;
}

function Menu({ storeId, screens, onPlaces }: MenuProps) {
  const menu = useTillMenu(storeId);
  const places = [...menu.places].join('\n');
  useEffect(() => onPlaces(places), [places, onPlaces]);
  return <TillRail menu={menu} screens={screens} />;
}

const styles = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row' },
  screens: { flex: 1, minWidth: 0, outlineOffset: -3 },
});
