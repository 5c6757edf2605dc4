export { OrderTimelineRoute as default } from '@/features/timeline/OrderTimelineRoute';
