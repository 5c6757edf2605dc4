export interface WidthWatch {
  ref?: (view: unknown) => void;
  onLayout?: (event: { nativeEvent: { layout: { width: number } } }) => void;
}

const listeners = new WeakMap<Element, (width: number) => void>();
let observer: ResizeObserver | null = null;

/**
 * What a view is given to tell its width. The platform's own `onLayout` looks up where each view stands in the window: for
 * a grid of tiles that takes as long as a third of drawing it.
 */
export function watchWidth(onWidth: (width: number) => void): WidthWatch {
  let watched: Element | null = null;
  return {
    ref: (view) => {
      if (typeof ResizeObserver === 'undefined') return;
      observer ??= new ResizeObserver((entries) => {
        for (const { target, borderBoxSize } of entries) {
          // Whole, as the platform's own: a box that is as wide as its text would seem too narrow for it.
          listeners.get(target)?.(Math.round(borderBoxSize[0]?.inlineSize ?? 0));
        }
      });
      if (watched) observer.unobserve(watched);
      watched = view instanceof Element ? view : null;
      if (!watched) return;
      listeners.set(watched, onWidth);
      observer.observe(watched);
    },
  };
}
