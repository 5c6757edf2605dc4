import { useRouter } from 'expo-router';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { canDrillToFieldLedger } from '@/lib/field/ledger-drill';
import type { MerchantCcReport } from '../use-merchant-cc-report';

/** Follows a link into the field ledger. That is the open outlet's, so the organisation's own reports have none. */
export function useFieldLedger({ lockToSessionOutlet }: Pick<MerchantCcReport, 'lockToSessionOutlet'>) {
  const router = useRouter();
  const { can } = useMerchantRights();
  if (!lockToSessionOutlet || !canDrillToFieldLedger(can)) return undefined;
  return (href: string | null) => {
    if (href) router.push(href);
  };
}
