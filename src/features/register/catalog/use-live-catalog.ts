/*
 * Makes one catalogue at mount, lets it listen until unmount and tells it whether its screen is in
 * front, which is what starts the first read.
 */
import { useEffect, useState } from 'react';
import { useIsInFront } from '@/components/data';
import { LiveCatalog } from './live-catalog';
import type { RegisterScope } from './read-catalog';

/** For one scope: whoever calls it is keyed by that. */
export function useLiveCatalog(scope: RegisterScope): LiveCatalog {
  // The initializer runs at mount alone, so a scope that changes later isn't taken up.
  const [catalog] = useState(() => new LiveCatalog(scope));
  const isInFront = useIsInFront();
  useEffect(() => catalog.follow(), [catalog]);
  useEffect(() => catalog.setInFront(isInFront), [catalog, isInFront]);
  return catalog;
}
