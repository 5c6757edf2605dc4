export { SignInScreen as default } from '@/features/workspace/SignInScreen';
