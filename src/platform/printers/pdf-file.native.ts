import { Directory, File } from 'expo-file-system';
import * as Print from 'expo-print';
import * as Sharing from 'expo-sharing';

const POINTS_A_MM = 72 / 25.4;

/** Android goes by these and not by the page's own size: a slip would be a strip on a letter. */
function sizeOf(html: string): { width: number; height: number } | null {
  const [, width, height] = /@page \{ size: ([\d.]+)mm ([\d.]+)mm/.exec(html) ?? [];
  const points = (mm: string) => Math.ceil(Number(mm) * POINTS_A_MM);
  return width && height ? { width: points(width), height: points(height) } : null;
}

/** Whoever gets the file reads its title. In a folder of its own it takes the place of none that is still being sent. */
export async function createPdfFile(html: string, title: string): Promise<string> {
  // Larger text on the phone is for its screen: on a slip it would break the lines.
  const { uri } = await Print.printToFileAsync({ html, ...sizeOf(html), textZoom: 100 });
  if (!uri) throw new Error('PDF generation returned no file URI');
  const folder = new Directory(uri.replace(/\.pdf$/, ''));
  folder.create();
  const named = new File(folder, `${title}.pdf`);
  await new File(uri).move(named);
  return named.uri;
}

export async function offerAsPdf(html: string, title: string): Promise<'opened' | 'skipped'> {
  const uri = await createPdfFile(html, title);
  if (!(await Sharing.isAvailableAsync())) throw new Error('This device has no way to share the file.');
  await Sharing.shareAsync(uri, { mimeType: 'application/pdf', dialogTitle: title });
  return 'opened';
}

export async function sharePdfFile(uri: string, title: string): Promise<boolean> {
  if (!(await Sharing.isAvailableAsync())) return false;
  await Sharing.shareAsync(uri, { mimeType: 'application/pdf', dialogTitle: title, UTI: 'com.adobe.pdf' });
  return true;
}
