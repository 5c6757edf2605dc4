export { DeviceSupportScreen as default } from '@/features/devices/DeviceSupportScreen';
