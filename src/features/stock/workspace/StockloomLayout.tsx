import { ScreenStack } from '@/components/navigation/ScreenStack';
import { StockloomProvider } from './StockloomProvider';

export function StockloomLayout() {
  return (
    <StockloomProvider>
      <ScreenStack />
    </StockloomProvider>
  );
}
