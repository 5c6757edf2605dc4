/*
 * Holds the props of a surface that can be dragged, dropped on, or both, which is why each of them
 * is optional.
 */
import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { PivotDragPayload, PivotZone } from '@/lib/reports/merchant/pivot/arrangement';

/** Under this type a dragged field travels. */
export const PIVOT_DND_MIME = 'application/x-vesk-pivot-field';

export interface DropTarget {
  dropZone?: PivotZone;
  /**
   * Optional here and in onDropField: a drop may name a zone without a place in it.
   */
  dropIndex?: number;
  onDropField?: (payload: PivotDragPayload, zone: PivotZone, index?: number) => void;
  onHover?: (isOver: boolean) => void;
}

export interface PivotDragSurfaceProps extends DropTarget {
  payload?: PivotDragPayload;
  onDragStart?: () => void;
  onDragEnd?: () => void;
  dragging?: boolean;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}
