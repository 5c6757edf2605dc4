export { OutletConfigScreen as default } from '@/features/organisation/outlets/OutletConfigScreen';
