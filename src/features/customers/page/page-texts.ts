import type { CrmStatItem } from '@/components/crm';
import { CUSTOMER_MAPS_URL_PREFIX } from '@/constants/deployment';
import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';
import type { Customer } from '@/services/customers';

export const formatCustomerDirectoryId = (id: string): string => id.replaceAll('-', '').slice(0, 8).toUpperCase();

export function formatCustomerDetailMeta(customer: Customer): string {
  const status = customer.is_default ? 'Walk-in' : customer.is_active ? 'Active' : 'Inactive';
  return `Customer ID: ${formatCustomerDirectoryId(customer.id)} • ${status}`;
}

export const businessOwnerLine = (businessType?: string | null, ownerName?: string | null): string =>
  [businessType?.trim(), ownerName?.trim() && `Owner: ${ownerName.trim()}`].filter(Boolean).join(' · ');

export const customerGoogleMapsUrl = (pin: { latitude: number; longitude: number }): string =>
  `${CUSTOMER_MAPS_URL_PREFIX}${pin.latitude},${pin.longitude}`;

interface Figures {
  /** Null until the history is read. */
  history: { purchasesCents: number; paymentsCents: number; visits: number; partialSales: boolean } | null;
  creditBalanceCents: number;
  currency: string;
}

/** The strip measures its cells, and takes the short form of an amount that doesn't fit. */
export function customerProfileStatItems({ history, creditBalanceCents: balance, currency }: Figures): CrmStatItem[] {
  const unknown = { value: '—', muted: true };
  const money = (cents: number) => ({
    value: formatCurrency(cents, currency),
    compactValue: formatCurrencyStatShorthand(cents, currency),
    muted: cents === 0,
  });
  const tells = (figure: number) => figure !== 0 || !history?.partialSales;
  const purchases = history && tells(history.purchasesCents) ? money(history.purchasesCents) : unknown;
  const visits = history && tells(history.visits) ? { value: String(history.visits), muted: !history.visits } : unknown;
  return [
    { key: 'purchases', label: 'Net purchases', ...purchases, flex: 1.25 },
    {
      key: 'credit',
      label: balance > 0 ? 'Outstanding' : 'Store credit',
      ...money(Math.abs(balance)),
      emphasize: balance > 0,
      flex: 1.25,
    },
    { key: 'payments', label: 'Payments received', ...(history ? money(history.paymentsCents) : unknown), flex: 1.5 },
    { key: 'visits', label: 'Orders', ...visits, flex: 0.75 },
  ];
}
