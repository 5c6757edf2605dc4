export { NotFoundScreen as default } from '@/features/shell/landing/NotFoundScreen';
