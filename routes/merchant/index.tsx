export { OwnerOutletsScreen as default } from '@/features/sign-in/outlets/OwnerOutletsScreen';
