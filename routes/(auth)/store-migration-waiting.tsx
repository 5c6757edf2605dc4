export { StoreMigrationWaitingScreen as default } from '@/features/sign-in/outlets/StoreMigrationWaitingScreen';
