import { formatShippingOptionLabel } from './order-texts';

/** At noon, so that the moment lies on that day in the zones around the device's too. */
export const noonOf = (day: Date): Date => new Date(day.getFullYear(), day.getMonth(), day.getDate(), 12);

/** Today and the days after it. */
export function deliveryDayOptions(today: Date, count = 7): { label: string; date: Date }[] {
  return Array.from({ length: count }, (_, offset) => {
    const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset, 12);
    return { label: formatShippingOptionLabel(date, offset), date };
  });
}
