/*
 * Words the notice shown for a wrong device clock, with the time read at each call.
 */
import { formatReportDateTime } from '@/lib/dates/report-date-time';

export const wrongClockNotice = () => ({
  title: "Check this device's date and time",
  message: `It says ${formatReportDateTime(Date.now())}. If that is right, its time zone is wrong. What is sold before you set it may be missing from today's reports.`,
});
