export { DiagnosticsScreen as default } from '@/features/settings/support/DiagnosticsScreen';
