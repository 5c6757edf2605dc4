export { EmailPasswordScreen as default } from '@/features/onboarding/account/EmailPasswordScreen';
