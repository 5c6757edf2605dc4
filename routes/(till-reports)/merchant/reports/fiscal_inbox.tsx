export { FiscalInboxScreen as default } from '@/features/fiscal/FiscalInboxScreen';
