import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { effectiveCreditLimitCents } from '@/lib/customers/credit-limit';
import { getDepartmentLabel } from '@/lib/customers/departments';
import { getCustomerEmployerLabel } from '@/lib/customers/party';
import { formatCustomerPinLabel, optionalCustomerCoordinates } from '@/lib/customers/pin';
import { formatCurrency } from '@/lib/money';
import { links } from '@/platform/links';
import type { CustomerPage } from '@/services/customers/page';
import { Line, layout, TextLink } from '../parts';
import { businessOwnerLine, customerGoogleMapsUrl } from './page-texts';

function Fact({ label, children }: { label: string; children: ReactNode }) {
  if (!children) return null;
  return (
    <View style={styles.fact}>
      <Line look="small">{label}</Line>
      {typeof children === 'string' ? <Line selectable>{children}</Line> : children}
    </View>
  );
}

export function DetailsTab({ page, currency, onEdit }: { page: CustomerPage; currency: string; onEdit?(): void }) {
  const { customer, profile, partner } = page;
  const exists = useScreenExists();
  const seesPartners = usePermission().can('partners', 'read');
  const pin = optionalCustomerCoordinates(customer.latitude, customer.longitude);
  const ownLimit = effectiveCreditLimitCents(profile?.limit, null);
  const limit = ownLimit ?? effectiveCreditLimitCents(null, page.outletLimit);
  const whoseLimit = ownLimit === null ? "; the outlet's usual limit" : '';
  const partnerHref = partner && !partner.several && `/partners/${encodeURIComponent(partner.partnerId)}`;
  if (customer.is_default)
    return (
      <Line look="small" style={layout.padded}>
        Sales without a named customer are kept here.
      </Line>
    );
  return (
    <View style={layout.padded}>
      {partner &&
        (partnerHref && seesPartners && exists('/partners') ? (
          <TextLink
            label={`Partner · ${partner.partnerName}`}
            spoken={`Open partner ${partner.partnerName}`}
            onPress={() => router.push(partnerHref)}
          />
        ) : (
          <Line look="strong">{`Partner · ${partner.partnerName}`}</Line>
        ))}
      <View style={styles.facts}>
        <Fact label="Phone">{customer.phone || 'No phone'}</Fact>
        <Fact label="Email">{customer.email}</Fact>
        <Fact label="Address">{[customer.address, customer.town].filter(Boolean).join(', ') || 'No address'}</Fact>
        <Fact label="Business">{businessOwnerLine(profile?.businessType, profile?.ownerName)}</Fact>
        <Fact label="Employer">{getCustomerEmployerLabel(customer)}</Fact>
        <Fact label={getDepartmentLabel({ is_branch: customer.institution_is_branch })}>
          {customer.department_name}
        </Fact>
        <Fact label="Credit limit">{limit !== null && `${formatCurrency(limit, currency)}${whoseLimit}`}</Fact>
        <Fact label="Payment terms">{profile?.terms != null && `${profile.terms} days`}</Fact>
        <Fact label="Sales Rep">
          {[page.repName || 'Store pool', ...(page.covers.length > 0 ? ['covered while away'] : [])].join(' · ')}
        </Fact>
        <Fact label="Location">
          {pin && (
            <TextLink
              label={formatCustomerPinLabel(pin)}
              spoken={`Open in Google Maps, ${formatCustomerPinLabel(pin)}`}
              onPress={() => links.open(customerGoogleMapsUrl(pin))}
            />
          )}
        </Fact>
        <Fact label="Notes">{customer.notes}</Fact>
      </View>
      {onEdit && <TextLink label="Edit details" onPress={onEdit} />}
    </View>
  );
}

const styles = StyleSheet.create({
  facts: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  fact: { width: 280, maxWidth: '100%', gap: 4 },
});
