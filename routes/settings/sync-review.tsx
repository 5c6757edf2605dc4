export { SyncReviewScreen as default } from '@/features/sync-status/review/SyncReviewScreen';
