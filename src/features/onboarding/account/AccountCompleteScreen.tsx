/*
 * Asks what the new account is for and completes it accordingly. The cards come from LISTS: some
 * swap the list on screen, the others carry an intent and an account kind that are passed to
 * completeAccount. When that call succeeds, the onboarding store advances and the route changes to
 * the intent's destination. A failure leaves the person here to try again, except for a forgotten
 * passcode, which leads back to the passcode step.
 */
import { useState } from 'react';
import type { IconName } from '@/components/base/Icon';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { SignupChoiceCard, SignupStack, useStepWork } from '@/components/signup';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import type { AccountKind } from '@/lib/onboarding/steps';
import { completeAccount, PasscodeForgottenError } from '@/services/session/sign-up';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { openStep, replaceOnboardingRoute } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';

/**
 * The keys double as the type of an intent, so a new intent needs its address here before a card
 * can use it.
 */
const DESTINATIONS = {
  'create-now': '/(auth)/store-setup',
  'join-existing': `${CONTROL_CENTRE_HOME_HREF}?focus=invitations`,
  defer: CONTROL_CENTRE_HOME_HREF,
};

type ListName = 'main' | 'create' | 'later';
type Finish = { intent: keyof typeof DESTINATIONS; kind: AccountKind };
/**
 * A card either finishes the account or opens another list. The presence of 'opens' tells the two
 * apart, and TypeScript then knows that the rest is a Finish.
 */
type Option = { title: string; description: string; icon: IconName } & (Finish | { opens: ListName });

/** The first of each list is the usual choice. */
// biome-ignore format: one card a line
const LISTS: Record<ListName, readonly Option[]> = {
  main: [
    { title: 'Create a new store', description: 'Set up your shop and start selling right away (as Owner).', icon: 'storefront-outline', opens: 'create' },
    { title: 'Join a store I was invited to', description: 'Accept a pending invitation from your manager or owner.', icon: 'mail-outline', intent: 'join-existing', kind: 'personal' },
    { title: 'Set up a store later', description: 'Save your account and choose your path when you are ready.', icon: 'time-outline', opens: 'later' },
  ],
  create: [
    { title: 'Business store', description: 'Set up a formal business store (KYC + selling online).', icon: 'briefcase-outline', intent: 'create-now', kind: 'business' },
    { title: 'Personal store', description: 'Set up a personal shop or hobby store.', icon: 'person-outline', intent: 'create-now', kind: 'personal' },
  ],
  later: [
    { title: 'Business account — store later', description: 'Save your account now and create your business store when you are ready.', icon: 'briefcase-outline', intent: 'defer', kind: 'business' },
    { title: 'Personal account — no store yet', description: 'Join as staff when you receive an invitation. No store to manage.', icon: 'person-outline', intent: 'defer', kind: 'personal' },
  ],
};

export function AccountCompleteScreen() {
  const [list, setList] = useState<ListName>('main');
  // Remembered by reference. LISTS is a constant, so === finds the pressed card again and puts the
  // busy mark on that one, while all cards are disabled.
  const [chosen, setChosen] = useState<Option>();
  const { isBusy, run } = useStepWork();
  const choose = (option: Option) => {
    // Changing the list does no work and needs no busy state. 'Set up a store later' shows the
    // list 'later'; its first card then finishes with intent 'defer' and kind 'business'.
    if ('opens' in option) return setList(option.opens);
    setChosen(option);
    void run(() => finishAccountAndNavigate(option));
  };
  // Back leads from an inner list to 'main'. No handler is given on 'main' itself, nor during
  // work, when the list must not change under a running completion.
  return (
    <SignupStepContainer
      stepId="account-complete"
      onBack={list === 'main' || isBusy ? undefined : () => setList('main')}
    >
      <SignupStack gap={12}>
        {LISTS[list].map((option, index) => (
          <SignupChoiceCard
            key={option.title}
            title={option.title}
            description={option.description}
            icon={option.icon}
            isRecommended={index === 0}
            isBusy={isBusy && option === chosen}
            disabled={isBusy}
            onPress={() => choose(option)}
          />
        ))}
      </SignupStack>
    </SignupStepContainer>
  );
}

/**
 * Handles its own failures, so run sees a normal end either way and the cards can be pressed
 * again.
 */
async function finishAccountAndNavigate({ intent, kind }: Finish): Promise<void> {
  try {
    await completeAccount(intent, kind);
  } catch (error) {
    // Trying again would not help here, since the passcode itself has to be entered anew; hence
    // the way back instead of the general alert.
    if (error instanceof PasscodeForgottenError) {
      showErrorToast('This page was loaded anew. Choose your passcode once more.');
      return openStep('passcode');
    }
    console.error('[AccountComplete] The account could not be completed', error);
    return showAlert('Something went wrong', 'We could not complete your account setup. Please try again.');
  }
  // Both branches of the catch return, so the store moves on only once the account is complete.
  // The route comes from the intent, not from the store's next step.
  useOnboardingStore.getState().goToNext();
  replaceOnboardingRoute(DESTINATIONS[intent]);
}
