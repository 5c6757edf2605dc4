export { BusinessVerificationScreen as default } from '@/features/onboarding/verification/BusinessVerificationScreen';
