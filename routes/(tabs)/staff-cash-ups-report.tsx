export { StaffCashUpsScreen as default } from '@/features/cash-up/StaffCashUpsScreen';
