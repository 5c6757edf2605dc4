import { router } from 'expo-router';
import { Button } from '@/components/kit';
import { TILL_HOME_HREF } from '@/lib/landing/routes';
import { NoticeStrip } from './NoticeStrip';

/** For whoever lands on the till and has no part in selling, as a storekeeper who receives, counts and transfers. */
export function NoSellingNotice() {
  return (
    <NoticeStrip
      tone="info"
      icon="home-outline"
      title="Your work is on Home"
      subtitle="Selling isn’t part of your job here"
    >
      <Button size="sm" variant="outline" title="Go to Home" onPress={() => router.navigate(TILL_HOME_HREF)} />
    </NoticeStrip>
  );
}
