import { Directory, File, Paths } from 'expo-file-system';
import * as Print from 'expo-print';
import * as Sharing from 'expo-sharing';
import type { HtmlPrinter } from './html-printer';

export type { HtmlPrinter, PrintedPage } from './html-printer';

/** Or Android enlarges the page with the phone's own text. Its print dialog takes this as well, whatever the type says. */
const AS_LAID_OUT = { textZoom: 100 };

/** A folder of its own: a document may be called like any other file of the cache. */
async function namedCopy(uri: string, fileName: string): Promise<string> {
  const folder = new Directory(Paths.cache, 'pdf-documents');
  folder.create({ intermediates: true, idempotent: true });
  const named = new File(folder, fileName);
  if (named.exists) named.delete();
  await new File(uri).copy(named);
  return named.uri;
}

export const htmlPrinter: HtmlPrinter = {
  async print({ html, width, height, orientation }) {
    await Print.printAsync({ ...AS_LAID_OUT, html, width, height, orientation });
    return 'opened';
  },
  async savePdf({ html, width, height, fileName }) {
    const { uri } = await Print.printToFileAsync({ ...AS_LAID_OUT, html, width, height });
    if (await Sharing.isAvailableAsync()) {
      await Sharing.shareAsync(await namedCopy(uri, fileName), {
        mimeType: 'application/pdf',
        dialogTitle: fileName,
        UTI: 'com.adobe.pdf',
      });
    }
    return 'opened';
  },
};
