import { lazy, Suspense } from 'react';
import { NotFoundScreen } from '@/features/shell/landing/NotFoundScreen';

/** A release build knows neither the page nor its code. */
const PreviewScreen = __DEV__
  ? lazy(() => import('@/features/products/units/UnitsPricingPreviewScreen'))
  : NotFoundScreen;

export default function UnitsPreview() {
  return (
    <Suspense fallback={null}>
      <PreviewScreen />
    </Suspense>
  );
}
