export { StopHubScreen as default } from '@/features/visit/StopHubScreen';
