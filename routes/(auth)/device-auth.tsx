export { DeviceAuthScreen as default } from '@/features/sign-in/outlets/DeviceAuthScreen';
