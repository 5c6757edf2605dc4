export { AccountCompleteScreen as default } from '@/features/onboarding/account/AccountCompleteScreen';
