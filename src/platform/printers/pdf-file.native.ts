import * as Print from 'expo-print';
import * as Sharing from 'expo-sharing';

export async function createPdfFile(html: string, _title: string): Promise<string> {
  const { uri } = await Print.printToFileAsync({ html });
  if (!uri) throw new Error('PDF generation returned no file URI');
  return uri;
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
