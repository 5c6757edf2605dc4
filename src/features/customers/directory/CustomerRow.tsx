import { CrmQueueRow } from '@/components/crm';
import {
  CUSTOMER_COVER_BADGE,
  CUSTOMER_UNCLAIMED_BADGE,
  customerMissingDataLabels,
  isUnclaimedCustomer,
} from '@/lib/customers/owner-book';
import { getCustomerDisplayName, getCustomerPartyBadge } from '@/lib/customers/party';
import { customerListStatusLabel, customerListStatusTone } from '@/lib/receivables/customer-due';
import type { Customer } from '@/services/customers';

function linesOf(customer: Customer): (string | null)[] {
  const badge = getCustomerPartyBadge(customer);
  if (badge) return [badge];
  if (!isUnclaimedCustomer(customer)) return [customer.phone || (customer.is_default ? 'Walk-in' : null)];
  return [customer.phone || customer.town || customer.address, ...customerMissingDataLabels(customer)];
}

interface CustomerRowProps {
  customer: Customer;
  currencyCode: string;
  isCovered: boolean;
  selected: boolean;
  onOpen(id: string): void;
}

export function CustomerRow({ customer, currencyCode, isCovered, selected, onOpen }: CustomerRowProps) {
  const badges = [isCovered && CUSTOMER_COVER_BADGE, isUnclaimedCustomer(customer) && CUSTOMER_UNCLAIMED_BADGE];
  return (
    <CrmQueueRow
      title={getCustomerDisplayName(customer)}
      subtitle={[...linesOf(customer), ...badges].filter(Boolean).join(' · ') || undefined}
      avatarSeed={customer.id}
      statusLabel={customerListStatusLabel(customer.credit_balance_cents, currencyCode)}
      statusTone={customerListStatusTone(customer.credit_balance_cents)}
      selected={selected}
      showChevron
      onPress={() => onOpen(customer.id)}
    />
  );
}
