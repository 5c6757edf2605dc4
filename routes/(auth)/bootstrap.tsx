export { BootstrapScreen as default } from '@/features/onboarding/download/BootstrapScreen';
