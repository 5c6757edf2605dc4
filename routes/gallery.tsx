import { lazy, Suspense, useEffect } from 'react';
import { NotFoundScreen } from '@/features/shell/landing/NotFoundScreen';
import { holdNavigationCheck } from '@/stores/navigation';

/** A release build knows neither the page nor its code. */
const GalleryScreen = __DEV__ ? lazy(() => import('@/features/gallery/GalleryScreen')) : NotFoundScreen;

export default function Gallery() {
  // Nobody needs to sign in for it.
  useEffect(() => (__DEV__ ? holdNavigationCheck() : undefined), []);
  return (
    <Suspense fallback={null}>
      <GalleryScreen />
    </Suspense>
  );
}
