export { buildReportExportMenuItems, documentPrintMenuItem } from './export-menu';
export { type DocumentPrintJob, LARGE_DOCUMENT_ROW_WARNING, printDocumentA4 } from './print-document';
export { showPrintResultFeedback } from './print-feedback';
export { useDocumentPrint } from './use-document-print';
