export { OutletSetupScreen as default } from '@/features/organisation/outlet-setup/OutletSetupScreen';
