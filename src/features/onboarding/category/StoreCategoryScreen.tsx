/*
 * Lets the person pick a store's category, either from the hub or as a step of the sign-up. From
 * the hub the picker works on an existing store and then closes, leaving the onboarding answers
 * alone. In the sign-up the choice goes into those answers, and the draft flag decides both how
 * much is kept and which step follows.
 */
import { useLocalSearchParams } from 'expo-router';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { StoreCategoryPicker } from '@/components/outlets/setup/StoreCategoryPicker';
import { useOutletPlace } from '@/components/place';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { getStep } from '@/lib/onboarding/steps';
import type { StoreCategory } from '@/lib/onboarding/store-type-scope';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { useAuthStore } from '@/stores/auth-store';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { FIRST_STORE_SETUP_HREF, openStep, replaceOnboardingRoute } from '../frame/navigation';
import { SignupFrame } from '../frame/SignupFrame';
import { SignupStepContainer } from '../frame/SignupStepContainer';

const STEP = 'store-category';

type Params = { from?: string; draft?: string; storeId?: string; firstStore?: string };

export function StoreCategoryScreen() {
  const params = useLocalSearchParams<Params>();
  const close = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  const openOutlet = useAuthStore((state) => state.selectedStore);
  // After a reload the answers are gone.
  const accountCountry = useAuthStore((state) => state.user?.country_code);
  const outlet = useOutletPlace(params.storeId);
  const { data, isDemoMode, updateData, markComplete, goToNext } = useOnboardingStore();
  // With || an empty storeId in the address also falls back to the open outlet.
  const storeId = params.storeId || openOutlet?.id;

  // This branch comes after all the hooks, so both forms of the screen call the same ones.
  if (params.from === 'hub') {
    const { title, description } = getStep(STEP);
    return (
      <SignupFrame title={title} description={description} onBack={close}>
        <StoreCategoryPicker
          storeId={params.storeId}
          countryCode={outlet ? outlet.countryCode : openOutlet?.country_code}
          onSaved={close}
        />
      </SignupFrame>
    );
  }

  // A draft is a choice for a store still being set up; a demo counts as one whatever the address
  // says.
  const draft = params.draft === '1' || isDemoMode;
  const keep = ({ platformChannelId, ...setting }: StoreCategory) => {
    // The channel is written under both keys. Outside a draft the spread of false adds nothing, so
    // the rest of the setting isn't copied to the answers.
    updateData({ platformChannelId, platformCategoryId: platformChannelId, ...(draft && setting) });
    markComplete(STEP);
    // A draft returns to the setup it came from and doesn't reach goToNext below.
    if (draft)
      return params.firstStore === '1' ? replaceOnboardingRoute(FIRST_STORE_SETUP_HREF) : openStep('store-setup');
    goToNext();
    openStep('bootstrap');
  };
  const initial = {
    platformChannelId: resolvePlatformChannelId(data) ?? undefined,
    ...(draft && { storeTypeScope: data.storeTypeScope, openMarketId: data.openMarketId }),
  };
  // A demo gets no onBack here, while otherwise going back leaves the sign-up for the control
  // centre.
  return (
    <SignupStepContainer
      stepId={STEP}
      onBack={isDemoMode ? undefined : () => replaceOnboardingRoute(CONTROL_CENTRE_HOME_HREF)}
    >
      <StoreCategoryPicker
        storeId={storeId}
        draft={draft}
        countryCode={data.countryCode ?? openOutlet?.country_code ?? accountCountry}
        initial={initial}
        onSaved={keep}
      />
    </SignupStepContainer>
  );
}
