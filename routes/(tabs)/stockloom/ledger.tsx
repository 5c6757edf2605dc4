export { StockloomLedgerRedirect as default } from '@/features/stock/movements/MovementsScreen';
