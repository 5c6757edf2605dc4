export { ReturnsLogScreen as default } from '@/features/stock/returns-log/ReturnsLogScreen';
