import { Redirect, useLocalSearchParams } from 'expo-router';

export const PartnerBenefitCardsRedirect = () => <Redirect href="/partners/benefits" />;

export function PartnerBenefitCardRedirect() {
  const { id } = useLocalSearchParams();
  return <Redirect href={`/partners/${encodeURIComponent(String(id ?? ''))}?tab=benefits`} />;
}
