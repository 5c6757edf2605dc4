/*
 * Gets a merchant's report data as JSON, and report exports as text files. Data goes through the
 * REST client, while both kinds of download go through authorizedText, which adds the token itself
 * and hands back the status for its callers to judge. A CSV request may be answered with the file
 * at once or with a job, whose file is then fetched in a second download.
 */
import { API_BASE_URL } from '@/constants/api';
import { secureStorage } from '@/lib/access/secure-storage';
import {
  coversAllDates,
  type MerchantReportData,
  type MerchantReportQuery,
  reportQueryString,
} from '@/lib/reports/merchant/query';
import { readRecord } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { apiClient } from '@/services/api';
import { bearer } from '@/services/api/authorization';
import { readFile } from '@/services/api/read-file';

export interface MerchantExportFile {
  filename: string;
  content: string;
}

/** The caller must not show a period as the whole history. */
export class UnsupportedAllDatesError extends Error {
  override name = 'UnsupportedAllDatesError';
  constructor() {
    super('All-time history is unavailable until the report server is updated.');
  }
}

const LONGEST_DOWNLOAD_MS = 30_000;

/**
 * Each part is encoded by itself, so a slash inside an id can't add a path segment.
 */
const reportPath = (merchantId: string, ...rest: string[]) =>
  `/merchants/${encodeURIComponent(merchantId)}/reports/${rest.map(encodeURIComponent).join('/')}`;

export async function fetchMerchantReportData(
  merchantId: string,
  reportId: string,
  query: MerchantReportQuery = {},
  options: { suppressPermissionDenied?: boolean } = {},
): Promise<MerchantReportData> {
  const data = await apiClient.get<MerchantReportData>(
    `${reportPath(merchantId, reportId, 'data')}${reportQueryString(query)}`,
    undefined,
    options,
  );
  // Asking for all dates doesn't ensure getting them, so the answer itself is checked before it is
  // handed on.
  if (query.all_dates && !coversAllDates(data)) throw new UnsupportedAllDatesError();
  return data;
}

interface Download {
  status: number;
  ok: boolean;
  body: string;
  filename: string | null;
}

/** A file is no JSON, so this goes past the REST client. */
async function authorizedText(path: string): Promise<Download> {
  await authService.ensureActiveServerSession();
  const token = await secureStorage.getAuthToken();
  const call = new AbortController();
  // The limit spans the body as well as the headers, because the timer is cleared only after the
  // file was read. The session check and the token read before it don't count towards the 30
  // seconds.
  const timer = setTimeout(() => call.abort(), LONGEST_DOWNLOAD_MS);
  try {
    const response = await fetch(`${API_BASE_URL}${path}`, {
      headers: token ? bearer(token) : {},
      signal: call.signal,
    });
    // Only the quoted form of the file name is understood. Without the header, or with another
    // form, the name stays empty and becomes null below.
    const [, quoted = ''] = /filename="([^"]*)"/i.exec(response.headers.get('content-disposition') ?? '') ?? [];
    // Keeps what follows the last slash or backslash, so "a/b.csv" gives "b.csv". With neither,
    // lastIndexOf gives -1 and the slice starts at 0.
    const filename = quoted.slice(Math.max(quoted.lastIndexOf('/'), quoted.lastIndexOf('\\')) + 1) || null;
    const body = new TextDecoder().decode(await readFile(response, call.signal));
    return { status: response.status, ok: response.ok, body, filename };
  } finally {
    clearTimeout(timer);
  }
}

export async function fetchMerchantExportFile(
  merchantId: string,
  jobId: string,
  downloadToken: string,
): Promise<MerchantExportFile> {
  const path = `${reportPath(merchantId, 'exports', jobId, 'file')}?token=${encodeURIComponent(downloadToken)}`;
  const { ok, status, body, filename } = await authorizedText(path);
  if (!ok) throw new Error(`Export download failed (${status})`);
  return { filename: filename ?? 'export.csv', content: body };
}

export async function fetchMerchantReportCsv(
  merchantId: string,
  reportId: string,
  query: MerchantReportQuery = {},
): Promise<MerchantExportFile> {
  const path = `${reportPath(merchantId, reportId, 'export')}${reportQueryString(query)}`;
  const { ok, status, body, filename } = await authorizedText(path);
  // 202 also counts as ok, so it has to be handled before the check below; otherwise the job's
  // JSON would be returned as the CSV.
  if (status === 202) {
    const job = readRecord(body);
    if (!job) throw new Error('Export job response was not JSON');
    // The job isn't polled: without both an id and a token the export ends in an error that names
    // the job's status, if it has one.
    if (job.job_id && job.download_token)
      return fetchMerchantExportFile(merchantId, String(job.job_id), String(job.download_token));
    throw new Error(job.status ? `Export ${job.status}` : 'Export job incomplete');
  }
  if (!ok) throw new Error(`Export failed (${status})`);
  return { filename: filename ?? `${reportId}.csv`, content: body };
}
