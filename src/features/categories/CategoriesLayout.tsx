/*
 * Renders the shared screen stack without options of its own.
 */
import { ScreenStack } from '@/components/navigation/ScreenStack';

export function CategoriesLayout() {
  return <ScreenStack />;
}
