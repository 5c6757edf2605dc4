/*
 * Holds the chosen name style in state, backed by the device's key-value store. It is 'size' until
 * the stored style has been read, and stays so if that read fails.
 */
import { useEffect, useState } from 'react';
import { NAME_STYLES, type NameStyle } from '@/lib/intake/name-styles';
import { keyValueStore } from '@/platform/storage/key-value';

const KEY = 'product-name-style:v1';

/** How somebody likes product names on this device. */
export function useNameStyle(): [NameStyle, (style: NameStyle) => void] {
  const [style, setStyle] = useState<NameStyle>('size');
  useEffect(() => {
    keyValueStore
      .getItem(KEY)
      .then((stored) => {
        // Stored text counts only if it is still a listed style.
        const known = NAME_STYLES.find(({ value }) => value === stored);
        if (known) setStyle(known.value);
      })
      .catch(() => {});
  }, []);
  return [
    style,
    (chosen) => {
      // The choice shows at once, and a failed write is ignored.
      setStyle(chosen);
      keyValueStore.setItem(KEY, chosen).catch(() => {});
    },
  ];
}
