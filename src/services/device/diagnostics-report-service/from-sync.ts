import { provideSupportReports } from '@/services/sync/background-sync/support-reports';
import { flushDiagnosticOutbox } from './delivery';
import { enqueueSyncDeadLetterSupportReports } from './report';

/** Whoever starts the sync engine gives it its way to support. */
export function letSyncReportToSupport(): void {
  provideSupportReports({ reportDeadLetters: enqueueSyncDeadLetterSupportReports, flush: flushDiagnosticOutbox });
}
