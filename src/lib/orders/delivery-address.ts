/*
 * Reads a delivery address of uncertain shape into one fixed record, and makes a map link or a
 * one-line summary from it. Coordinates are checked together while parsing, so a parsed address
 * has both or neither. The functions after the parser accept a missing address and answer null for
 * it.
 */
import { shopDirectionsUrl } from '@/lib/field/directions';
import { numberOr, readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';

export interface OrderDeliveryAddress {
  text: string | null;
  landmark: string | null;
  digitalAddress: string | null;
  latitude: number | null;
  longitude: number | null;
  recipientName: string | null;
  recipientPhone: string | null;
  isPartner: boolean;
}

/** An address arrives as plain text, as JSON text or as a record. Null when it doesn't say where to go. */
export function parseOrderDeliveryAddress(value: unknown): OrderDeliveryAddress | null {
  // A value that can't be read as a record is treated as the address text itself, so the lookups
  // below work the same for both.
  const fields: Record<string, unknown> = readRecord(value) ?? { address: value };
  // The first key with text in it wins, so a blank "line1" doesn't hide a filled "address_line1".
  const text = (...keys: string[]) => keys.map((key) => trimmedText(fields[key])).find(Boolean) ?? null;
  // Used only when there is no "address" text. Blank parts are dropped before joining, so no stray
  // commas appear.
  const parts = [text('line1', 'address_line1'), text('line2', 'address_line2'), text('city'), text('region')];
  const address = {
    text: text('address') ?? (parts.filter(Boolean).join(', ') || null),
    landmark: text('landmark'),
    digitalAddress: text('digital_address'),
    ...pinOf(fields.latitude ?? fields.lat, fields.longitude ?? fields.lng),
    recipientName: text('recipient_name', 'name'),
    recipientPhone: text('recipient_phone', 'phone'),
    isPartner: [fields.address_source, fields.source].includes('partner_delivery'),
  };
  // A landmark or a recipient alone gives null. Latitude is compared with null because 0 is a
  // valid value on the equator.
  return address.text || address.latitude !== null || address.digitalAddress ? address : null;
}

/** A pin at 0, 0 is one that nobody set. */
function pinOf(lat: unknown, lng: unknown): Pick<OrderDeliveryAddress, 'latitude' | 'longitude'> {
  // NaN fails both range checks below, so one missing or unreadable coordinate discards the pair.
  const [latitude, longitude] = [numberOr(lat, Number.NaN), numberOr(lng, Number.NaN)];
  // Only a double zero is refused: latitude 0 with longitude 5 is still a pin.
  const isPin = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && (latitude !== 0 || longitude !== 0);
  return isPin ? { latitude, longitude } : { latitude: null, longitude: null };
}

type MaybeAddress = OrderDeliveryAddress | null | undefined;

export const hasDeliveryPin = (
  address: MaybeAddress,
): address is OrderDeliveryAddress & { latitude: number; longitude: number } =>
  typeof address?.latitude === 'number' && typeof address.longitude === 'number';

export function deliveryNavigateUrl(address: MaybeAddress, platform?: string): string | null {
  if (!hasDeliveryPin(address)) return null;
  return shopDirectionsUrl({ latitude: address.latitude, longitude: address.longitude, platform });
}

export function deliveryAddressSummary(address: MaybeAddress): string | null {
  if (!address) return null;
  const parts = [address.text, address.landmark && `near ${address.landmark}`, address.digitalAddress];
  // The words about the pin appear only when there is no text, landmark or digital address to
  // show.
  return parts.filter(Boolean).join(' · ') || (hasDeliveryPin(address) ? 'Pinned on map' : null);
}
