/*
 * Carries a partner's delivery schedule from the stored record to an editable form, checks it, and
 * turns it back into the record's shape. Numbers stay text while they are edited, so validation
 * must pass before the form is converted for sending. The summary works on unfinished forms too
 * and puts prompts where a value can't be read yet. Weekdays run from 1 for Monday to 7 for Sunday
 * throughout.
 */
import type { PartnerDelivery, PartnerRecord } from './record';

export const PARTNER_DELIVERY_DAYS = [
  { value: 1, label: 'Mon', name: 'Monday' },
  { value: 2, label: 'Tue', name: 'Tuesday' },
  { value: 3, label: 'Wed', name: 'Wednesday' },
  { value: 4, label: 'Thu', name: 'Thursday' },
  { value: 5, label: 'Fri', name: 'Friday' },
  { value: 6, label: 'Sat', name: 'Saturday' },
  { value: 7, label: 'Sun', name: 'Sunday' },
] as const;

/** The schedule as it is edited. */
export interface PartnerDeliveryForm {
  weekdays: number[];
  intervalWeeks: string;
  anchorDate: string;
  cutoffDays: string;
  cutoffTime: string;
  address1: string;
  address2: string;
  city: string;
  region: string;
  digitalAddress: string;
  /**
   * Both coordinates or none; a stored record with only one of them gives no pin.
   */
  pin: { latitude: number; longitude: number } | null;
}

export type PartnerDeliveryErrors = Partial<Record<keyof PartnerDeliveryForm, string>>;

const TIME = /^([01]\d|2[0-3]):[0-5]\d$/;
/**
 * toSorted returns a copy, so neither the stored record's days nor the form's are reordered.
 */
const ascending = (days: readonly number[]) => days.toSorted((a, b) => a - b);

const wholeNumber = (text: string, least: number): number | null => {
  const value = Number(text);
  // The trim check matters because Number('') is 0, which would pass as a cutoff of 0 days.
  return text.trim() && Number.isInteger(value) && value >= least ? value : null;
};

export function partnerDeliveryDraft(partner?: Pick<PartnerRecord, 'delivery'> | null): PartnerDeliveryForm {
  const stored: Partial<PartnerDelivery> = partner?.delivery ?? {};
  const { latitude, longitude } = stored;
  // A new schedule starts as every Monday with a cutoff at 17:00 the day before. Its first date
  // stays blank, which validation refuses until one is chosen. Cutting the stored time to five
  // characters turns "17:00:00" into the "17:00" that TIME accepts.
  return {
    weekdays: stored.weekdays?.length ? ascending(stored.weekdays) : [1],
    intervalWeeks: String(stored.interval_weeks ?? 1),
    anchorDate: stored.anchor_date ?? '',
    cutoffDays: String(stored.cutoff_days_before ?? 1),
    cutoffTime: stored.cutoff_time?.slice(0, 5) || '17:00',
    address1: stored.address_line1 ?? '',
    address2: stored.address_line2 ?? '',
    city: stored.city ?? '',
    region: stored.region ?? '',
    digitalAddress: stored.digital_address ?? '',
    pin: typeof latitude === 'number' && typeof longitude === 'number' ? { latitude, longitude } : null,
  };
}

/** 1 Monday to 7 Sunday; null for what is no day of the calendar. */
function weekdayOf(date: string): number | null {
  const noon = /^\d{4}-\d{2}-\d{2}$/.test(date) ? new Date(`${date}T12:00:00Z`) : null;
  // A day such as 30 February either fails to parse or rolls over into March; comparing the date
  // with its own ISO form catches the second case.
  if (!noon || Number.isNaN(noon.getTime()) || noon.toISOString().slice(0, 10) !== date) return null;
  // getUTCDay gives 0 for Sunday, which becomes 7. Parsing and reading both in UTC keeps the
  // viewer's time zone from shifting the day.
  return noon.getUTCDay() || 7;
}

export function validatePartnerDelivery(form: PartnerDeliveryForm): PartnerDeliveryErrors {
  const errors: PartnerDeliveryErrors = {};
  if (form.weekdays.length === 0) errors.weekdays = 'Choose at least one delivery day.';
  if (wholeNumber(form.intervalWeeks, 1) === null) errors.intervalWeeks = 'Use a whole number of at least 1.';
  const weekday = weekdayOf(form.anchorDate.trim());
  // The weekday must be among the ticked ones: with only Monday ticked, a date that falls on a
  // Tuesday is refused. Unticking a day can therefore make an accepted date wrong.
  if (weekday === null) errors.anchorDate = 'Choose a valid date for this schedule.';
  else if (!form.weekdays.includes(weekday)) errors.anchorDate = 'Choose a date matching a selected delivery day.';
  if (wholeNumber(form.cutoffDays, 0) === null) errors.cutoffDays = 'Use a whole number of 0 or more.';
  if (!TIME.test(form.cutoffTime.trim())) errors.cutoffTime = 'Use a 24-hour time, for example 17:00.';
  return errors;
}

/** What is sent of a form without errors. */
export function partnerDeliveryInput(form: PartnerDeliveryForm): PartnerDelivery {
  // Optional address lines that are blank or only spaces are sent as null.
  const textOrNull = (text: string) => text.trim() || null;
  return {
    interval_weeks: Number(form.intervalWeeks),
    weekdays: ascending(form.weekdays),
    anchor_date: form.anchorDate.trim(),
    cutoff_days_before: Number(form.cutoffDays),
    cutoff_time: form.cutoffTime.trim(),
    address_line1: textOrNull(form.address1),
    address_line2: textOrNull(form.address2),
    city: textOrNull(form.city),
    region: textOrNull(form.region),
    digital_address: textOrNull(form.digitalAddress.toUpperCase()),
    latitude: form.pin?.latitude ?? null,
    longitude: form.pin?.longitude ?? null,
  };
}

function clockText(time: string): string {
  const [hour = 0, minutes = 0] = time.split(':').map(Number);
  // Hours 0 and 12 both show as 12: "00:30" gives "12:30 am" and "17:00" gives "5:00 pm".
  return `${hour % 12 || 12}:${String(minutes).padStart(2, '0')} ${hour < 12 ? 'am' : 'pm'}`;
}

/** The schedule in plain words, while it is edited. */
export function partnerDeliverySummary(form: PartnerDeliveryForm): { schedule: string; cutoff: string } {
  // Filtering the constant list puts the days in Monday-first order, whatever order they were
  // ticked in.
  const days = PARTNER_DELIVERY_DAYS.filter(({ value }) => form.weekdays.includes(value));
  const weeks = wholeNumber(form.intervalWeeks, 1);
  const repeat = weeks === null ? 'Choose repeat interval' : weeks === 1 ? 'Weekly' : `Every ${weeks} weeks`;
  const schedule = `Every ${days.map(({ name }) => name).join(', ')} · ${repeat}`;
  return { schedule: days.length > 0 ? schedule : 'Choose delivery days', cutoff: cutoffText(form, days) };
}

function cutoffText(
  { cutoffDays, cutoffTime }: PartnerDeliveryForm,
  days: readonly (typeof PARTNER_DELIVERY_DAYS)[number][],
): string {
  const [day, ...others] = days;
  const before = wholeNumber(cutoffDays, 0);
  if (!day || before === null || !TIME.test(cutoffTime)) return 'Choose delivery days and an order cutoff.';
  const time = clockText(cutoffTime);
  // With several delivery days there is no single weekday to order by, so the cutoff is given as a
  // number of days.
  if (others.length > 0) return `Order ${before} ${before === 1 ? 'day' : 'days'} before each delivery, by ${time}.`;
  // The remainder may be negative, and at() then counts back from Sunday. Monday with 1 day before
  // gives -1, so Sunday; 8 days before also gives -1, which is why a week or more adds the number
  // of days.
  const orderDay = PARTNER_DELIVERY_DAYS.at((day.value - 1 - before) % 7)?.name;
  const farAhead = before >= 7 ? ` (${before} days before)` : '';
  return `For ${day.name} delivery, order by ${orderDay} at ${time}${farAhead}.`;
}
