export { SyncScreen as default } from '@/features/sync-status/SyncScreen';
