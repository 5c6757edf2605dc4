export { TillPreviewScreen as default } from '@/features/partners/TillPreviewScreen';
