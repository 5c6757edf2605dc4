export { AppErrorScreen as ErrorBoundary } from '@/features/shell/AppErrorScreen';
export { RootLayout as default } from '@/features/shell/RootLayout';
