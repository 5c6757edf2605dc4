import { downloadTextFileInBrowser } from './export-file';

export interface SharedText {
  fileName: string;
  text: string;
  mimeType: string;
  /** Stands over the choice of where to send it, where the platform shows one. */
  title: string;
}

export async function canShareFiles(): Promise<boolean> {
  return typeof document !== 'undefined';
}

/** Opens the browser's share sheet, or saves the file where there is none. A person who closes the sheet is no error. */
export async function shareTextFile({ fileName, text, mimeType, title }: SharedText): Promise<void> {
  const file = new File([text], fileName, { type: mimeType });
  if (navigator.canShare?.({ files: [file] })) {
    try {
      await navigator.share({ files: [file], title });
    } catch (error) {
      if (!(error instanceof DOMException && error.name === 'AbortError')) throw error;
    }
    return;
  }
  downloadTextFileInBrowser({ fileName, content: text, mimeType });
}
