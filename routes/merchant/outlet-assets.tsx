export { OutletAssetsScreen as default } from '@/features/organisation/outlet-assets/OutletAssetsScreen';
