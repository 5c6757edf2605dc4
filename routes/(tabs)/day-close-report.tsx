export { DayCloseScreen as default } from '@/features/day-close/DayCloseScreen';
