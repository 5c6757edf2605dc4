export { SyncScreen as default } from '@/features/workspace/SyncScreen';
