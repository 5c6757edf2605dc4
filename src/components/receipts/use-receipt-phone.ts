import { useLocalData } from '@/components/data';
import { pickReceiptPhone } from '@/lib/receipts/receipt-rules';
import type { ReceiptOutlet } from '@/lib/receipts/sale-receipt';
import { resolveReceiptPhone } from '@/services/settings/receipt-phone';

/** The outlet's own number at once; where it has none, its owner's as soon as that is read. */
export function useReceiptPhone(outlet: ReceiptOutlet | null | undefined): string | null {
  const own = pickReceiptPhone(outlet?.phone);
  const { data } = useLocalData(own ? null : (outlet?.id ?? null), [], () => resolveReceiptPhone(outlet));
  return own ?? data ?? null;
}
