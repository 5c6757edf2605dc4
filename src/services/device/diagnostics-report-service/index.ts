export { buildDiagnosticsBundle, describeClientApi } from './bundle';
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
  type DiagnosticSubmitResult,
  enqueueSyncDeadLetterSupportReports,
  resolveDiagnosticReportStoreId,
  submitDiagnosticReport,
} from './report';
