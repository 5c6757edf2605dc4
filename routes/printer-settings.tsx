export { EnhancedPrinterSettingsScreen as default } from '@/features/printers/EnhancedPrinterSettingsScreen';
