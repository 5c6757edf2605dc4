export { RestoreDeviceScreen as default } from '@/features/repair/restore/RestoreDeviceScreen';
