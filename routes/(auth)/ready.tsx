export { ToStoreSelection as default } from '@/features/onboarding/EarlierAddresses';
