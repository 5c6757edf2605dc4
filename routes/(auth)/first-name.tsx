export { FirstNameScreen as default } from '@/features/onboarding/account/FirstNameScreen';
