export { CodeScreen as default } from '@/features/onboarding/account/CodeScreen';
