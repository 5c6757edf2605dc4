import { Banner, Card } from '@/components/kit';
import type { UndoPreview } from '@/lib/sales/undo/preview';
import { UNDO_CASH_IS_YOURS } from '@/lib/sales/undo/steps';
import { Hint, InlineMessage, Label, layout } from '../parts';
import { MoneyLines } from './MoneyStep';

export function PreviewStep({ view, failure }: { view: UndoPreview; failure: string | null }) {
  if (view.mustRestart) return <Banner tone="warning">{view.restartText}</Banner>;
  return (
    <>
      {failure && (
        <Banner tone="danger" title="Nothing was posted">
          {failure}
        </Banner>
      )}
      {view.waitingToSend && <Banner tone="warning">{view.waitingToSend}</Banner>}
      <MoneyLines lines={view.moneyLines} />
      {[...view.planNotes, view.couponNote].map((note) => (
        <InlineMessage key={note} text={note} />
      ))}
      {view.cashRefundCents > 0 ? <InlineMessage icon="cash-outline" text={UNDO_CASH_IS_YOURS} /> : null}
      <Card style={layout.stack}>
        <Hint>Goods</Hint>
        {view.items.map(({ lineId, text }) => (
          <Label key={lineId}>{text}</Label>
        ))}
      </Card>
      <InlineMessage icon="chatbox-outline" text={view.reasonText} />
      <InlineMessage icon="person-outline" text={view.whoText} />
    </>
  );
}
