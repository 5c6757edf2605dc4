export { OwnerSetupScreen as default } from '@/features/sign-in/outlets/OwnerSetupScreen';
