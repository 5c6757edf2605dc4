export { POSScreen as default } from '@/features/register/POSScreen';
