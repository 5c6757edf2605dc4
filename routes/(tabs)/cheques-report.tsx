export { ChequesScreen as default } from '@/features/cheques/ChequesScreen';
