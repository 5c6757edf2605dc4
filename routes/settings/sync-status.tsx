export { SyncStatusScreen as default } from '@/features/sync-status/status/SyncStatusScreen';
