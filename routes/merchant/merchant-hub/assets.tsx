export { AssetHubScreen as default } from '@/features/organisation/assets/AssetHubScreen';
