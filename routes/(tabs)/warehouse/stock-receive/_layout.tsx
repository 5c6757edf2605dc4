export { ScreenStack as default } from '@/components/navigation/ScreenStack';
