import { useEffect, useRef } from 'react';
import { useWindowDimensions, type View } from 'react-native';
import { useIsInFront } from '@/components/data/in-front';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { useToastStore } from './toast';

const GAP = 8;

/** For a bar whose next button is wanted while the last step's toast still shows. Give the bar this as its `ref`. */
export function useToastAbove() {
  const bar = useRef<View>(null);
  const height = useWindowDimensions().height - useKeyboardCover();
  const isInFront = useIsInFront();
  const message = useToastStore((toast) => (toast.visible ? toast.message : null));

  useEffect(() => {
    if (!isInFront || message === null) return;
    bar.current?.measureInWindow((_left, top) => {
      if (bar.current && top > 0) useToastStore.setState({ keepClear: height - top + GAP });
    });
  }, [isInFront, message, height]);
  useEffect(() => (isInFront ? () => useToastStore.setState({ keepClear: 0 }) : undefined), [isInFront]);
  return bar;
}
