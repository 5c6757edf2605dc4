import { View } from 'react-native';
import type { PivotDragSurfaceProps } from './drag-props';

/** Nothing is dragged here: fields are placed by taps. */
export const PivotDragSurface = ({ style, children }: PivotDragSurfaceProps) => <View style={style}>{children}</View>;
