import { downloadTextFileInBrowser } from './export-file';

export interface SharedMessage {
  title: string;
  text: string;
}

/** Opens the share sheet with the text itself, or saves it as a file where there is none. Closing the sheet is no error. */
export async function shareText({ title, text }: SharedMessage): Promise<void> {
  if (typeof navigator.share !== 'function') {
    downloadTextFileInBrowser({ fileName: `${title}.txt`, content: text, mimeType: 'text/plain;charset=utf-8' });
    return;
  }
  try {
    await navigator.share({ title, text });
  } catch (error) {
    if (!(error instanceof DOMException && error.name === 'AbortError')) throw error;
  }
}
