import { usePathname } from 'expo-router';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';

/** Without a history, each page leads back to the list of partners, and that one home. */
export function usePartnersBack(): () => void {
  const isList = /^\/partners\/?$/.test(usePathname());
  return useSafeBackHandler(isList ? '/(tabs)/home' : '/partners');
}

export const PartnersPage = (props: ReportScreenLayoutProps) => (
  <ReportScreenLayout onBack={usePartnersBack()} {...props} />
);
