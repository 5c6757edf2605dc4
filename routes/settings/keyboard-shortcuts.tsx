export { KeyboardShortcutsScreen as default } from '@/features/shortcuts/KeyboardShortcutsScreen';
