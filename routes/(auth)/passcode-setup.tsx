export { PasscodeSetupScreen as default } from '@/features/onboarding/account/PasscodeSetupScreen';
