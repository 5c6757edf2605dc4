/*
 * Turns the result of a print into a toast or an alert, worded by describePrintResult; cancelled
 * prints stay silent.
 */
import { showAlert } from '@/components/overlays/alerts';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { describePrintResult, type PrintFeedbackOptions, type PrintResult } from '@/lib/printing/print-result';

/** Tells the person what became of a print. What they ended themselves needs no words. */
export function showPrintResultFeedback(
  result: PrintResult,
  mode: 'toast' | 'alert' = 'toast',
  options: PrintFeedbackOptions = {},
): void {
  // A dialogOnly result says nothing as a toast, but in alert mode it is still reported.
  if (result.cancelled || (result.dialogOnly && mode === 'toast')) return;
  // The title is used by the alert alone; the tone matters only for toasts.
  const { title, message, tone } = describePrintResult(result, options);
  if (mode === 'alert') showAlert(title, message);
  else if (tone === 'success') showSuccessToast(message);
  else (tone === 'info' ? showInfoToast : showWarningToast)(message, { duration: 'long', position: 'top' });
}
