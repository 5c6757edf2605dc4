import { useEffect, useState } from 'react';
import { useServerData } from '@/components/data';
import { showErrorToast } from '@/components/overlays/toast';
import { listBusinessMedia, type MediaAsset, type MediaPage, type MediaStatus } from '@/services/catalog/media-library';

const TYPING_PAUSE_MS = 250;

export const MEDIA_FILTERS: readonly { value: MediaStatus; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'used', label: 'In use' },
  { value: 'unused', label: 'Not used' },
];

/** What somebody types, once they pause. */
function usePaused(text: string): string {
  const [paused, setPaused] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setPaused(text), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return paused;
}

/** An organisation's pictures, page after page, as search and filter ask for them. */
export function useMediaList(merchantId: string | null, storeId: string | null) {
  const [search, setSearch] = useState('');
  const [status, setStatus] = useState<MediaStatus>('all');
  const q = usePaused(search).trim();
  const asked = { q, status, storeId };
  const reading = useServerData(merchantId && JSON.stringify([merchantId, q, status]), () =>
    listBusinessMedia(merchantId ?? '', asked),
  );
  // What came after the first page, or was changed here, holds until the first page is read again.
  const [own, setOwn] = useState<{ first: MediaPage; page: MediaPage } | null>(null);
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  const first = reading.data;
  const page = own && own.first === first ? own.page : first;

  const change = (next: (page: MediaPage) => MediaPage) => {
    if (first) setOwn((before) => ({ first, page: next(before?.first === first ? before.page : first) }));
  };
  const changeAssets = (next: (assets: readonly MediaAsset[]) => MediaAsset[]) =>
    change((before) => ({ ...before, data: next(before.data) }));

  const loadMore = async () => {
    if (!merchantId || !page?.next_cursor || isLoadingMore) return;
    setIsLoadingMore(true);
    await listBusinessMedia(merchantId, { ...asked, cursor: page.next_cursor }).then(
      (more) => change((before) => ({ ...more, data: [...before.data, ...more.data] })),
      () => showErrorToast('Could not load more images.'),
    );
    setIsLoadingMore(false);
  };

  return {
    reading,
    assets: page?.data ?? [],
    search,
    setSearch,
    status,
    setStatus,
    isNarrowed: q !== '' || status !== 'all',
    changeAssets,
    loadMore: () => void loadMore(),
    isLoadingMore,
  };
}
