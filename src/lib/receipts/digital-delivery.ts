import { getPlatformPrintCapabilities } from '@/lib/printing/capabilities';

const userAgent = () => globalThis.navigator?.userAgent ?? '';

export const isIOSWebClient = (): boolean => /iPad|iPhone|iPod/.test(userAgent());

/** Every browser on iOS is Safari underneath. */
export const isSafariBrowser = (): boolean =>
  isIOSWebClient() || (/safari/i.test(userAgent()) && !/chrome|chromium|edg|opr|firefox/i.test(userAgent()));

/** No receipt printer can be reached from here, so receipts go out as PDF. */
export const prefersDigitalReceiptDelivery = (): boolean =>
  isSafariBrowser() || getPlatformPrintCapabilities().digitalOnly;

export const getDigitalReceiptActions = () => ['share_pdf'] as const;

export const digitalReceiptPrimaryLabel = (): string => (isSafariBrowser() ? 'Share PDF' : 'Save / Share PDF');

export const digitalReceiptSecondaryLabel = (): string => (isSafariBrowser() ? 'AirPrint' : 'Print (browser)');
