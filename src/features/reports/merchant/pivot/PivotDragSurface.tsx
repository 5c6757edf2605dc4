/*
 * Gives a view the browser's own drag and drop, by listeners on its DOM element. A payload makes
 * it a source, a drop zone with a handler makes it a target, and each part has its own effect. The
 * field travels as JSON under PIVOT_DND_MIME and is parsed again on arrival. The listeners call
 * effect events, so they see the latest props without being attached anew.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import { View } from 'react-native';
import { parsePivotDragPayload } from '@/lib/reports/merchant/pivot/arrangement';
import { OPACITY } from '@/theme/interaction';
import { PIVOT_DND_MIME, type PivotDragSurfaceProps } from './drag-props';

/** Can be dragged, dropped on, or both. The library of views passes no drag events on, so the element itself is asked. */
export function PivotDragSurface(props: PivotDragSurfaceProps) {
  const { payload, dropZone, onDropField, dragging = false, style, children } = props;
  const view = useRef<View>(null);
  // The effects depend on these two booleans, not on the payload or the handlers. Those may be new
  // objects on each render, and changing the listeners in the middle of a drag would disturb it.
  const isDraggable = payload !== undefined;
  const takesDrops = dropZone !== undefined && onDropField !== undefined;

  const start = useEffectEvent((event: DragEvent) => {
    if (!payload) return;
    event.stopPropagation();
    event.dataTransfer?.setData(PIVOT_DND_MIME, JSON.stringify(payload));
    props.onDragStart?.();
  });
  const end = useEffectEvent(() => props.onDragEnd?.());
  const hover = useEffectEvent((isOver: boolean) => props.onHover?.(isOver));
  const drop = useEffectEvent((event: DragEvent) => {
    event.preventDefault();
    // A surface may lie within another that takes drops too, which would otherwise handle the same
    // drop a second time.
    event.stopPropagation();
    props.onHover?.(false);
    // What can't be read as a field is dropped without effect.
    const dropped = parsePivotDragPayload(event.dataTransfer?.getData(PIVOT_DND_MIME));
    if (dropped && dropZone) onDropField?.(dropped, dropZone, props.dropIndex);
  });

  useEffect(() => {
    const element = view.current as unknown as HTMLElement | null;
    if (!element || !isDraggable) return;
    element.draggable = true;
    // One signal serves both listeners, so a single abort takes them off.
    const listeners = new AbortController();
    const { signal } = listeners;
    element.addEventListener('dragstart', (event) => start(event), { signal });
    element.addEventListener('dragend', () => end(), { signal });
    return () => {
      listeners.abort();
      element.draggable = false;
    };
  }, [isDraggable]);

  useEffect(() => {
    const element = view.current as unknown as HTMLElement | null;
    if (!element || !takesDrops) return;
    const listeners = new AbortController();
    const { signal } = listeners;
    const over = (event: DragEvent) => {
      // While something is dragged over, the browser shows the types but not the data. Only
      // preventDefault allows a drop, so files or plain text are left to the browser.
      if (!event.dataTransfer?.types.includes(PIVOT_DND_MIME)) return;
      event.preventDefault();
      event.stopPropagation();
    };
    element.addEventListener('dragover', over, { signal });
    element.addEventListener('dragenter', () => hover(true), { signal });
    // Going from the zone onto a chip in it isn't leaving.
    const leave = (event: DragEvent) => {
      if (!element.contains(event.relatedTarget as Node | null)) hover(false);
    };
    element.addEventListener('dragleave', leave, { signal });
    element.addEventListener('drop', (event) => drop(event), { signal });
    return () => listeners.abort();
  }, [takesDrops]);

  return (
    <View ref={view} style={[style, dragging && { opacity: OPACITY.disabled }]}>
      {children}
    </View>
  );
}
