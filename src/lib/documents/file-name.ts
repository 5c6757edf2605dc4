/** What no file system takes in a name, or takes for a way into another folder. */
const FORBIDDEN = /[\\/:*?"<>|]+/g;

export function cleanFileName(name: string): string {
  return name.replace(FORBIDDEN, '-').trim();
}

/** The name of a document as a PDF file. */
export function pdfFileName(name: string): string {
  const clean = cleanFileName(name) || 'document';
  return /\.pdf$/i.test(clean) ? clean : `${clean}.pdf`;
}

export const withoutPdfEnding = (name: string) => name.replace(/\.pdf$/i, '');
