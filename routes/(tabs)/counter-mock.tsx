export { CounterModeScreen as default } from '@/features/orders/prototypes/counter/CounterModeScreen';
