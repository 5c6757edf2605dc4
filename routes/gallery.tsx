import { lazy, Suspense } from 'react';
import { NotFoundScreen } from '@/features/shell/landing/NotFoundScreen';

/** A release build knows neither the page nor its code. */
const GalleryScreen = __DEV__ ? lazy(() => import('@/features/gallery/GalleryScreen')) : NotFoundScreen;

export default function Gallery() {
  return (
    <Suspense fallback={null}>
      <GalleryScreen />
    </Suspense>
  );
}
