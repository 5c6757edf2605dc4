export { PasscodeScreen as default } from '@/features/onboarding/account/PasscodeScreen';
