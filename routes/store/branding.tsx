export { StoreBrandingUpdateScreen as default } from '@/features/onboarding/branding/StoreBrandingScreens';
