export { PhoneScreen as default } from '@/features/onboarding/account/PhoneScreen';
