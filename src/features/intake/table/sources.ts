/*
 * Describes the ways to bring products in as plain data, each with a start function, for the start
 * panel, the tools menu and the wizard to show. Most starts only set a field in the workbench
 * store, and SourceDialogs opens the matching dialog from it. The others call the workbench
 * directly. Which photo sources appear depends on the rights passed in.
 */
import type { IconName } from '@/components/base/Icon';
import { isBulkRowBlank } from '@/lib/intake/row';
import type { IntakeWorkbench } from '../workbench';

export interface Source {
  /**
   * Also used for lookup: the wizard finds 'manual' by this key and wraps its start, so renaming
   * it breaks that.
   */
  key: string;
  title: string;
  /** In the head of the page. */
  short: string;
  hint: string;
  icon: IconName;
  /** Stands in the menu once there are rows. */
  isRare?: boolean;
  start(): void;
}

/** The ways to bring products in. */
export function sourcesOf(
  workbench: IntakeWorkbench,
  on: { canCapture: boolean; canReadMedia: boolean; isTable: boolean },
): Source[] {
  const { store } = workbench;
  return [
    {
      key: 'file',
      title: 'Upload a file',
      short: 'Upload',
      hint: 'A price list as CSV or TSV, however untidy.',
      icon: 'document-text-outline',
      start: () => void workbench.pickCsv(),
    },
    {
      key: 'paste',
      title: 'Paste a list',
      short: 'Paste',
      hint: 'Copy columns from Excel or Sheets.',
      icon: 'clipboard-outline',
      // An empty string opens the paste dialog, where null would keep it closed. The error is
      // cleared so that an old message doesn't greet the person there.
      start: () => store.setState({ pasteText: '', error: '' }),
    },
    {
      key: 'library',
      title: 'Pick from the product library',
      short: 'Library',
      hint: 'Products that other shops sell, with their barcodes.',
      icon: 'library-outline',
      start: () => store.setState({ isLibraryOpen: true, error: '' }),
    },
    ...(on.canCapture
      ? [
          {
            key: 'photo',
            title: 'Take photos',
            short: 'Photos',
            hint: 'Photograph labels; names, barcodes and pack sizes are read from them.',
            icon: 'camera-outline' as const,
            start: () => store.setState({ isCameraOpen: true, error: '' }),
          },
          {
            key: 'pictures',
            title: 'Choose photos',
            short: 'Choose photos',
            isRare: true,
            hint: 'Pictures of this device, one product each.',
            icon: 'images-outline' as const,
            start: () => void workbench.uploadPhotos(false),
          },
        ]
      : []),
    ...(on.canReadMedia
      ? [
          {
            key: 'gallery',
            title: 'Use your image gallery',
            short: 'Pictures of your gallery',
            isRare: true,
            hint: 'Pictures that your business has already, one product each.',
            icon: 'albums-outline' as const,
            start: () => store.setState({ isGalleryOpen: true, error: '' }),
          },
        ]
      : []),
    {
      key: 'manual',
      title: 'Type them in',
      short: 'Add row',
      hint: 'Row by row in the table.',
      icon: 'create-outline',
      // beginList comes before the draft is read, so the search runs over the rows as they are
      // after it.
      start: () => {
        workbench.beginList();
        // A row that is still blank is used again, so choosing this twice doesn't pile up empty
        // rows. If there is none and none can be added, nothing opens.
        const row = workbench.draft.latest().rows.find(isBulkRowBlank) ?? workbench.addBlankRow();
        if (!row) return;
        store.setState({ isTyping: true });
        // A table takes the cursor in the name field; without one the row opens in the editor.
        if (on.isTable) workbench.focusField(row.id, 'name');
        else workbench.openRow(row.id);
      },
    },
  ];
}
