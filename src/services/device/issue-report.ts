import { ApiError } from '@/lib/api/api-error';
import { nowIso } from '@/lib/dates/time';
import { collectSupportEnvironment, formatSupportEnvironmentLines } from '@/lib/diagnostics/support-environment';
import { shareText } from '@/platform/files/share-text';
import { useAuthStore } from '@/stores/auth-store';

export interface Issue {
  /** What happened, in the words of the person or the screen. */
  message: string;
  error?: unknown;
  screen?: string | null;
  action?: string | null;
}

/** The text that a person sends to support, by whatever they write with. */
export async function buildIssueShareMessage({ message, error, screen, action }: Issue): Promise<string> {
  const { selectedStore, user } = useAuthStore.getState();
  const detail = errorDetail(error);
  const environment = await collectSupportEnvironment();
  return [
    'Vesk POS — Issue Report',
    `Time: ${nowIso()}`,
    '',
    'What happened:',
    message,
    ...(detail && detail !== message ? [`Detail: ${detail}`] : []),
    ...(screen || action ? ['', 'Context:'] : []),
    ...(screen ? [`  Screen: ${screen}`] : []),
    ...(action ? [`  Action: ${action}`] : []),
    '',
    ...formatSupportEnvironmentLines(environment),
    '',
    'Account:',
    `  Store: ${selectedStore?.name || 'N/A'}`,
    `  Store ID: ${selectedStore?.id || 'N/A'}`,
    `  User ID: ${user?.id || 'N/A'}`,
    '',
    'Share this with the Vesk POS support team.',
  ].join('\n');
}

function errorDetail(error: unknown): string {
  if (error === null || error === undefined) return '';
  if (!(error instanceof Error)) return String(error);
  const status = error instanceof ApiError && error.statusCode ? ` (HTTP ${error.statusCode})` : '';
  return error.message + status;
}

export async function shareIssueReport(issue: Issue): Promise<void> {
  await shareText({ title: 'Vesk POS Issue Report', text: await buildIssueShareMessage(issue) });
}
