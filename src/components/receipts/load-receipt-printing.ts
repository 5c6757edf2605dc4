/** The printers' code comes with the first print, not with the screen. */
export const loadReceiptPrinting = () => import('@/services/printing/receipts');
