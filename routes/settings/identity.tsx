export { IdentitySettingsScreen as default } from '@/features/settings/pages/IdentitySettingsScreen';
