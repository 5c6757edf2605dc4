export { CashUpScreen as default } from '@/features/cash-up/CashUpScreen';
