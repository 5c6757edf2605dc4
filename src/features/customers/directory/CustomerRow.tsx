import { View } from 'react-native';
import { CrmQueueRow } from '@/components/crm';
import { ControlRow } from '@/components/kit/ControlRow';
import { IconButton } from '@/components/kit/IconButton';
import {
  CUSTOMER_COVER_BADGE,
  CUSTOMER_UNCLAIMED_BADGE,
  customerMissingDataLabels,
  isUnclaimedCustomer,
} from '@/lib/customers/owner-book';
import { getCustomerDisplayName, getCustomerPartyBadge } from '@/lib/customers/party';
import { customerListStatusLabel, customerListStatusTone } from '@/lib/receivables/customer-due';
import type { Customer } from '@/services/customers';
import { layout } from '../parts';

function linesOf(customer: Customer): (string | null)[] {
  const badge = getCustomerPartyBadge(customer);
  if (badge) return [badge];
  if (!isUnclaimedCustomer(customer)) return [customer.phone || (customer.is_default ? 'Walk-in' : null)];
  return [customer.phone || customer.town || customer.address, ...customerMissingDataLabels(customer)];
}

/** A longer amount would lie over the phone number. */
const LONGEST_BESIDE_PHONE = 13;

interface CustomerRowProps {
  customer: Customer;
  currencyCode: string;
  isCovered: boolean;
  selected: boolean;
  onOpen(id: string): void;
  /** For a sales rep, who picks the shop to visit: the account then has a button of its own. */
  onVisit?(customer: Customer): void;
}

export function CustomerRow({ customer, currencyCode, isCovered, selected, onOpen, onVisit }: CustomerRowProps) {
  const badges = [isCovered && CUSTOMER_COVER_BADGE, isUnclaimedCustomer(customer) && CUSTOMER_UNCLAIMED_BADGE];
  // One who is in nobody's book is first taken into the rep's own.
  const visits = onVisit && !isUnclaimedCustomer(customer);
  const status = customerListStatusLabel(customer.credit_balance_cents, currencyCode);
  const row = (
    <CrmQueueRow
      title={getCustomerDisplayName(customer)}
      subtitle={[...linesOf(customer), ...badges].filter(Boolean).join(' · ') || undefined}
      subtitleWraps
      avatarSeed={customer.id}
      statusLabel={status}
      statusTone={customerListStatusTone(customer.credit_balance_cents)}
      selected={selected}
      showChevron={!visits}
      stacked={status.length > LONGEST_BESIDE_PHONE ? 'always' : Boolean(visits)}
      onPress={() => (visits ? onVisit(customer) : onOpen(customer.id))}
    />
  );
  if (!visits) return row;
  return (
    <ControlRow style={layout.row}>
      <View style={layout.fill}>{row}</View>
      <IconButton
        icon="information-circle-outline"
        label={`Account of ${getCustomerDisplayName(customer)}`}
        onPress={() => onOpen(customer.id)}
      />
    </ControlRow>
  );
}
