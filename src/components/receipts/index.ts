export { printElementById, printLabelViaWindow, printReceiptViaWindow, testPrint } from './browser-print';
export { ReceiptModal } from './ReceiptModal';
export { type FiscalPrintArtifact, useFiscalPrintArtifact } from './use-fiscal-print-artifact';
export { useReceiptPhone } from './use-receipt-phone';
