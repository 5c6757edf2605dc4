import { getPlatformPrintCapabilities } from '@/lib/printing/capabilities';
import { isWebBrowser } from '@/platform/app/runtime';

const userAgent = () => globalThis.navigator?.userAgent ?? '';

export const isIOSWebClient = (): boolean => /iPad|iPhone|iPod/.test(userAgent());

/** Every browser on iOS is Safari underneath. */
export const isSafariBrowser = (): boolean =>
  isIOSWebClient() || (/safari/i.test(userAgent()) && !/chrome|chromium|edg|opr|firefox/i.test(userAgent()));

/** No receipt printer can be reached from here, so receipts go out as PDF. */
export const prefersDigitalReceiptDelivery = (): boolean =>
  isSafariBrowser() || getPlatformPrintCapabilities().digitalOnly;

/**
 * Chrome and Edge on a computer open their print dialog over the till, and know the printer from last time. Android's
 * tablets may pass for a computer with Linux.
 */
export function hasReceiptDialog(): boolean {
  const agent = userAgent();
  if (!isWebBrowser() || !/Chrome\//.test(agent) || prefersDigitalReceiptDelivery()) return false;
  return /Windows|Macintosh|CrOS/.test(agent) || (/X11/.test(agent) && matchMedia('(pointer: fine)').matches);
}

export const getDigitalReceiptActions = () => ['share_pdf'] as const;

export const digitalReceiptPrimaryLabel = (): string => (isSafariBrowser() ? 'Share PDF' : 'Save / Share PDF');

export const digitalReceiptSecondaryLabel = (): string => (isSafariBrowser() ? 'AirPrint' : 'Print (browser)');
