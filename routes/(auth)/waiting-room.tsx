export { WaitingRoomScreen as default } from '@/features/sign-in/outlets/WaitingRoomScreen';
