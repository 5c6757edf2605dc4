export { NotThereYetScreen as default } from '@/features/sign-in/NotThereYetScreen';
