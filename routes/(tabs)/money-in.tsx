export { MoneyInLineScreen as default } from '@/features/home/money-in/MoneyInLineScreen';
