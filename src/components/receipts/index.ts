export { printElementById, printLabelViaWindow, printReceiptViaWindow, testPrint } from './browser-print';
export { ReceiptModal, type ReceiptModalProps } from './ReceiptModal';
export { type FiscalPrintArtifact, useFiscalPrintArtifact } from './use-fiscal-print-artifact';
export { useReceiptPhone } from './use-receipt-phone';
