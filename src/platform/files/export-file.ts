export interface ExportedText {
  /** Without any folder. */
  fileName: string;
  content: string;
  mimeType: string;
  /** Stands over the choice of where to send it, where the platform shows one. */
  title: string;
}

export interface BrowserDownload {
  fileName: string;
  content: string;
  mimeType?: string;
}

export function downloadTextFileInBrowser({
  fileName,
  content,
  mimeType = 'text/csv;charset=utf-8;',
}: BrowserDownload): void {
  if (typeof document === 'undefined') throw new Error('Browser download is not available.');
  const address = URL.createObjectURL(new Blob([content], { type: mimeType }));
  const link = document.createElement('a');
  link.href = address;
  link.download = fileName;
  document.body.append(link);
  link.click();
  link.remove();
  // Some browsers only start to read the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

/** Hands a file to the person: a download in a browser, the share sheet on a device. */
export async function exportTextFile({ fileName, content, mimeType }: ExportedText): Promise<void> {
  downloadTextFileInBrowser({ fileName, content, mimeType });
}
