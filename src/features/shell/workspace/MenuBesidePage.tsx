import { type RefObject, useEffect } from 'react';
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
  useEffect(() => onPlaces(places), [places, onPlaces]);
  return <TillRail menu={menu} screens={screens} />;
}
