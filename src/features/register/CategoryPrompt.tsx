import { useRouter } from 'expo-router';
import { lazy, Suspense, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';

const CategorySetupPrompt = lazy(async () => ({
  default: (await import('@/components/catalog/CategorySetupPrompt')).CategorySetupPrompt,
}));

/** Asks whoever may edit the products to begin with their categories. Never during a sale, nor right after one. */
export function CategoryPrompt({ storeId, isSelling }: { storeId: string; isSelling: boolean }) {
  const router = useRouter();
  const mayEdit = usePermission(storeId).can('products', 'update');
  const due = useLocalData(mayEdit ? `category-setup:${storeId}` : null, ['transactions'], () =>
    categoryOnboardingService.isSetupDue(storeId),
  );
  const [isDismissed, setIsDismissed] = useState(false);
  if (isSelling && !isDismissed) setIsDismissed(true);
  if (!due.data || isDismissed) return null;

  const skip = () =>
    categoryOnboardingService
      .markSetupSkipped(storeId)
      .then(due.retry, (error) => console.warn('[POSScreen] Error skipping category setup:', error));
  return (
    <Suspense fallback={null}>
      <CategorySetupPrompt
        visible
        context="pos"
        onSetupNow={() => router.push('/products/classify')}
        onSkip={() => void skip()}
        onDismiss={() => setIsDismissed(true)}
      />
    </Suspense>
  );
}
