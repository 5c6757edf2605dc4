import { usePathname } from 'expo-router';
import { use } from 'react';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';
import { PartnersScopeContext } from './scope';

/** Without a history, each page leads back to the list of partners, and that one home. */
export function usePartnersBack(): () => void {
  const isList = /^\/partners\/?$/.test(usePathname());
  const storeId = use(PartnersScopeContext)?.storeId;
  return useSafeBackHandler(isList ? '/(tabs)/home' : `/partners${storeId ? `?storeId=${storeId}` : ''}`);
}

export const PartnersPage = (props: ReportScreenLayoutProps) => (
  <ReportScreenLayout onBack={usePartnersBack()} {...props} />
);
