export { LedgerParityScreen as default } from '@/features/repair/parity/LedgerParityScreen';
