import { create } from 'zustand';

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
  taxPercentage?: number;
  otp?: string;
  phoneVerificationToken?: string;
  phoneVerificationExpiresAt?: string;
  phoneVerifiedAt?: string;
  firstName?: string;
  username?: string;
  email?: string;
  accountKind?: 'business' | 'personal';
  /** "later" means the same as "defer". */
  storeIntent?: 'create-now' | 'join-existing' | 'defer' | 'later';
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
  storeCode?: string;
}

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
  otp: '807392',
  phoneVerificationToken: 'demo-verification',
  phoneVerificationExpiresAt: '2099-01-01T00:00:00.000Z',
  phoneVerifiedAt: '2026-01-01T00:00:00.000Z',
  firstName: 'Ama Owusu',
  username: 'ama.owusu',
  email: 'ama@example.com',
  passcode: '807392',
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

interface OnboardingStore {
  isDemoMode: boolean;
  data: OnboardingData;
  updateData(change: Partial<OnboardingData>): void;
  enableDemoMode(): void;
  /** What was filled in stays until `reset`. */
  exitDemoMode(): void;
  reset(): void;
}

const START: Pick<OnboardingStore, 'isDemoMode' | 'data'> = { isDemoMode: false, data: { healthCheckPassed: false } };

/** In memory only: it holds passcodes. */
export const useOnboardingStore = create<OnboardingStore>()((set) => ({
  ...START,
  updateData: (change) => set(({ data }) => ({ data: { ...data, ...change } })),
  enableDemoMode: () => set(({ data }) => ({ isDemoMode: true, data: { ...data, ...MOCK_DEMO_DATA } })),
  exitDemoMode: () => set({ isDemoMode: false }),
  reset: () => set(START),
}));
