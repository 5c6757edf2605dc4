export { TeamDevicesScreen as default } from '@/features/team-ops/devices/TeamDevicesScreen';
