export { ProfileCompletionScreen as default } from '@/features/onboarding/account/ProfileCompletionScreen';
