export { StoreSetupScreen as default } from '@/features/onboarding/store/StoreSetupScreen';
