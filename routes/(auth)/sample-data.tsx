export { ToStoreCategory as default } from '@/features/onboarding/EarlierAddresses';
