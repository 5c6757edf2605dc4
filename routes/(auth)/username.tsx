export { ToPasscode as default } from '@/features/onboarding/EarlierAddresses';
