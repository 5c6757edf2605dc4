export { StoreBrandingScreen as default } from '@/features/onboarding/branding/StoreBrandingScreens';
