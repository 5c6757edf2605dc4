export { StorePasscodeScreen as default } from '@/features/sign-in/shared-till/StorePasscodeScreen';
