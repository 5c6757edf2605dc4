export {
  type DocumentPrintOptions,
  type DocumentPrintResult,
  docPrintToPrintResult,
  printHtmlDocument,
  saveHtmlAsPdf,
} from './print-html';
export {
  isMissingPrinterError,
  offerPrinterSetupIfMissing,
  requestPrinterSetup,
  runPrintOrOfferSetup,
} from './printer-setup';
export { ReportExportService, reportExportService } from './report-export-service';
export { hasSavedThermalPrinter } from './saved-printers';
