export { StoreConfirmationScreen as default } from '@/features/onboarding/store/AnotherStore';
