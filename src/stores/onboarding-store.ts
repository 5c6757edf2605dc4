import { create } from 'zustand';
import {
  type AccountKind,
  FINAL_ONBOARDING_STEP,
  FIRST_ONBOARDING_STEP,
  getNextStep,
  getStep,
  type StoreIntent,
} from '@/lib/onboarding/steps';
import type { StoreTypeScope } from '@/lib/onboarding/store-type-scope';
import type { StoreAudience } from '@/lib/settings/store-audience';

/** What somebody has answered on the way to an account and an outlet. Each step adds its own. */
export interface OnboardingData {
  healthCheckPassed: boolean;
  passcode?: string;
  phoneNumber?: string;
  phoneDialCode?: string;
  phoneCountryCode?: string;
  phoneNationalNumber?: string;
  countryCode?: string;
  countryName?: string;
  currency?: string;
  /** A fraction: 0.2 for 20 %. */
  taxPercentage?: number;
  otp?: string;
  otpRetryAfterSeconds?: number;
  phoneVerificationToken?: string;
  phoneVerificationExpiresAt?: string;
  phoneVerifiedAt?: string;
  firstName?: string;
  username?: string;
  email?: string;
  /** Generated, and never shown: it stands in until the person chooses one. */
  password?: string;
  accountKind?: AccountKind;
  storeIntent?: StoreIntent;
  isAddingStoreForSelf?: boolean;
  /** The account that starts an outlet is signed in already. */
  existingUserId?: string;
  isCreatingFirstStore?: boolean;
  skipPhoneVerification?: boolean;
  skipPasscodeCreation?: boolean;
  /** An outlet to sign in at while there is no other session. */
  tempAuthStoreId?: string;
  isDemo?: boolean;
  storeName?: string;
  storePhone?: string;
  storeAddress?: string;
  storeTownArea?: string;
  storeAudience?: StoreAudience | 'both';
  storeLatitude?: number;
  storeLongitude?: number;
  storeCode?: string;
  platformChannelId?: string;
  /** The channel under its older name. */
  platformCategoryId?: string;
  storeTypeScope?: StoreTypeScope | null;
  openMarketId?: string | null;
  /** The server was asked for an outlet with this code, and may have made it. */
  pendingStoreCode?: string;
  /** The outlet that these steps made, until its data is on the device. */
  createdStoreId?: string;
}

export const DEMO_CODE = '807392';
export const DEMO_USER_ID = 'demo-user-id';

/** Answers for whoever only wants to look around. Nothing of it reaches a server. */
export const MOCK_DEMO_DATA: Partial<OnboardingData> = {
  healthCheckPassed: true,
  isDemo: true,
  countryCode: 'GH',
  countryName: 'Ghana',
  phoneDialCode: '+233',
  phoneCountryCode: 'GH',
  phoneNationalNumber: '240000000',
  phoneNumber: '+233240000000',
  otp: DEMO_CODE,
  phoneVerificationToken: 'demo-verification',
  phoneVerificationExpiresAt: '2099-01-01T00:00:00.000Z',
  phoneVerifiedAt: '2026-01-01T00:00:00.000Z',
  firstName: 'Ama Owusu',
  username: 'ama.owusu',
  email: 'ama@example.com',
  passcode: DEMO_CODE,
  accountKind: 'business',
  storeIntent: 'create-now',
  storeName: 'Demo Corner Shop',
  currency: 'GHS',
  taxPercentage: 0,
  storePhone: '+233240000000',
  storeAddress: '45 Oxford Street',
  storeTownArea: 'Osu',
  storeCode: 'DEMO01',
};

interface OnboardingState {
  currentStep: string;
  completedSteps: ReadonlySet<string>;
  isDemoMode: boolean;
  data: OnboardingData;
}

interface OnboardingStore extends OnboardingState {
  goToStep(stepId: string): void;
  /** The current step is done. */
  goToNext(): void;
  markComplete(stepId: string): void;
  updateData(change: Partial<OnboardingData>): void;
  enableDemoMode(): void;
  /** What was filled in stays until `reset`. */
  exitDemoMode(): void;
  reset(): void;
}

const start = (): OnboardingState => ({
  currentStep: FIRST_ONBOARDING_STEP,
  completedSteps: new Set(),
  isDemoMode: false,
  data: { healthCheckPassed: false },
});

/** In memory only: it holds passcodes. */
export const useOnboardingStore = create<OnboardingStore>()((set, get) => ({
  ...start(),
  goToStep: (stepId) => set({ currentStep: getStep(stepId).id }),
  goToNext() {
    const { currentStep, completedSteps, data } = get();
    const next = getNextStep(currentStep, data);
    if (next) set({ currentStep: next.id, completedSteps: new Set(completedSteps).add(currentStep) });
  },
  markComplete(stepId) {
    if (stepId !== FINAL_ONBOARDING_STEP) set({ completedSteps: new Set(get().completedSteps).add(stepId) });
  },
  updateData: (change) => set(({ data }) => ({ data: { ...data, ...change } })),
  enableDemoMode: () => set(({ data }) => ({ isDemoMode: true, data: { ...data, ...MOCK_DEMO_DATA } })),
  exitDemoMode: () => set({ isDemoMode: false }),
  reset: () => set(start()),
}));

/** The answers as they stand now, for code that doesn't draw them. */
export const onboardingData = (): OnboardingData => useOnboardingStore.getState().data;

export const updateOnboardingData = (change: Partial<OnboardingData>): void =>
  useOnboardingStore.getState().updateData(change);
