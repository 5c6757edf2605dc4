import { lazy, type ReactNode, Suspense, useState } from 'react';
import type { PageHeaderAction } from '@/components/report';

const ScanSheet = lazy(() => import('@/components/catalog/ScanSheet'));

/** "Scan" for the head of a document, and the camera that it opens over it. */
export function useLineScanner(onScan: (code: string) => void): { action: PageHeaderAction; sheet: ReactNode } {
  const [isOpen, setIsOpen] = useState(false);
  return {
    action: { key: 'scan', label: 'Scan', icon: 'barcode-outline', onPress: () => setIsOpen(true) },
    sheet: isOpen ? (
      <Suspense fallback={null}>
        <ScanSheet onScan={onScan} onClose={() => setIsOpen(false)} />
      </Suspense>
    ) : null,
  };
}
