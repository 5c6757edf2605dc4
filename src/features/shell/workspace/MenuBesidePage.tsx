import { type RefObject, useLayoutEffect } from 'react';
import type { View } from 'react-native';
import { TillRail, useTillMenu } from './TillRail';

interface MenuBesidePageProps {
  storeId: string;
  screens: RefObject<View | null>;
  /** The addresses in it, a line each. */
  onPlaces(places: string): void;
}

export function MenuBesidePage({ storeId, screens, onPlaces }: MenuBesidePageProps) {
  const menu = useTillMenu(storeId);
  const places = [...menu.places].join('\n');
  // Before the page is painted: its way back would show for a moment.
  useLayoutEffect(() => onPlaces(places), [places, onPlaces]);
  return <TillRail menu={menu} screens={screens} />;
}
