export { ToStoreSetup as default } from '@/features/onboarding/EarlierAddresses';
