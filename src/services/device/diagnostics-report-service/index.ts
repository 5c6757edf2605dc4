export { buildDiagnosticsBundle, type DiagnosticsBundleOptions, describeClientApi } from './bundle';
export {
  type DiagnosticFlushResult,
  ensureDiagnosticFlushListeners,
  flushDiagnosticOutbox,
  stopDiagnosticFlushListeners,
  uploadDiagnosticAttachment,
} from './delivery';
export { type DiagnosticOutboxEntry, getDiagnosticOutboxCount } from './outbox';
export {
  buildDiagnosticReportFile,
  DIAGNOSTIC_REPORT_FILE_FORMAT,
  type DiagnosticReportOptions,
  type DiagnosticSubmitResult,
  enqueueSyncDeadLetterSupportReports,
  resolveDiagnosticReportStoreId,
  submitDiagnosticReport,
} from './report';
