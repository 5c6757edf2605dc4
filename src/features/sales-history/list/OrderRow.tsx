import { CrmQueueRow } from '@/components/crm';
import { crmMoneyDisplay } from '@/components/crm/stat-items';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { customerNameOf, type RowStatus } from '@/lib/orders/report/wording';

interface OrderRowProps {
  row: OrderReportRow;
  subtitle: string;
  status: RowStatus;
  currencyCode: string;
  selected: boolean;
  onPress(): void;
}

export function OrderRow({ row, status, currencyCode, ...rest }: OrderRowProps) {
  const { value, fullValue } = crmMoneyDisplay(row.totalCents, currencyCode);
  return (
    <CrmQueueRow
      {...rest}
      subtitleWraps
      title={customerNameOf(row)}
      avatarSeed={row.customerId ?? undefined}
      trailingIsMoney
      trailingDisplay={value}
      trailingFull={fullValue}
      statusLabel={status.label}
      statusTone={status.tone}
    />
  );
}
