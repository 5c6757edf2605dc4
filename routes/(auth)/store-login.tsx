export { StoreLoginScreen as default } from '@/features/sign-in/shared-till/StoreLoginScreen';
