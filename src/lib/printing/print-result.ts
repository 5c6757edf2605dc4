/** The outcome of a print, on paper of any width. */
export interface PrintResult {
  success: boolean;
  jobId?: string;
  printerId?: string;
  /** Kept until the printer is back. */
  queued?: boolean;
  /** The system's dialog was opened; whether it printed is not known. */
  dialogOnly?: boolean;
  cancelled?: boolean;
  error?: string;
  /** In milliseconds. */
  duration?: number;
}

export interface PrintFeedbackOptions {
  /** What was printed. */
  noun?: string;
}

export interface PrintResultDescription {
  title: string;
  message: string;
  tone: 'success' | 'info' | 'error';
}

const FAILED = 'Could not print. Check that the printer is turned on and connected, then try again.';

export function describePrintResult(result: PrintResult, options: PrintFeedbackOptions = {}): PrintResultDescription {
  const noun = options.noun?.trim() || 'Receipt';
  if (!result.success) return { title: 'Print Failed', message: result.error || FAILED, tone: 'error' };
  if (result.queued) {
    return {
      title: 'Saved to Print Queue',
      message: `The printer is not connected right now. Your ${noun.toLowerCase()} was saved and will print automatically when the printer is back online. Tap the printer icon in the header to reconnect.`,
      tone: 'info',
    };
  }
  if (result.dialogOnly) {
    const message = `${noun} is ready in the print dialog. Choose your printer to print it.`;
    return { title: 'Print dialog opened', message, tone: 'info' };
  }
  return { title: 'Printed', message: `${noun} sent to the printer.`, tone: 'success' };
}
