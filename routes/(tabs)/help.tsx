export { HelpScreen as default } from '@/features/settings/support/HelpScreen';
