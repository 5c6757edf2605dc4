export interface DeadLetterRow {
  id: string;
  table_name: string | null;
  operation: string | null;
  error_message: string | null;
  replay_count: number | null;
}

/** What sync has to tell support. The reports are made of sync's own diagnostics, so their service stands above it. */
export interface SupportReports {
  reportDeadLetters(letters: readonly DeadLetterRow[]): Promise<unknown>;
  /** Sends the reports that waited for the network. */
  flush(): Promise<unknown>;
}

let provided: SupportReports | null = null;

export function provideSupportReports(reports: SupportReports | null): void {
  provided = reports;
}

export const getSupportReports = (): SupportReports | null => provided;
