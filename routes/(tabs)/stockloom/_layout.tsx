export { StockloomLayout as default } from '@/features/stock/workspace/StockloomLayout';
