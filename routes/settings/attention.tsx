export { AttentionReviewScreen as default } from '@/features/settings/pages/AttentionReviewScreen';
