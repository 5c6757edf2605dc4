/*
 * Shows the whole undo for a last look: money, notes, drawer, goods, reason and person. It holds
 * no state, and the one thing that can be changed here is the drawer, reported through onDrawer.
 */
import { View } from 'react-native';
import { Banner, Card } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import type { UndoPreview } from '@/lib/sales/undo/preview';
import type { UndoSaleInput } from '@/lib/sales/undo/sale';
import { Hint, InlineMessage, Label, layout } from '../parts';
import { MoneyLines, OwnCash } from './MoneyStep';

/**
 * Used both as the heading on screen and as the label of the group of radio rows.
 */
const OUT_OF = 'Out of the drawer of';

interface PreviewStepProps {
  sale: UndoSaleInput;
  view: UndoPreview;
  failure: string | null;
  /**
   * A drawer is known by the id of its user.
   */
  onDrawer(userId: string): void;
}

export function PreviewStep({ sale, view, failure, onDrawer }: PreviewStepProps) {
  // Takes the place of the whole page, so no figures or drawers stand beside the call to start
  // again.
  if (view.mustRestart) return <Banner tone="warning">{view.restartText}</Banner>;
  // couponNote joins the plan notes unchecked, since InlineMessage shows nothing for an empty
  // text. The drawer rows need more than one drawer and OwnCash at most one, so the two never show
  // together.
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
      <OwnCash sale={sale} lines={view.moneyLines} drawers={view.drawers} />
      {view.drawers.length > 1 && (
        <View style={layout.stack}>
          <Hint>{OUT_OF}</Hint>
          <RadioRows label={OUT_OF}>
            {view.drawers.map(({ userId, name }) => (
              <RadioRow
                key={userId}
                label={name ?? userId}
                hint={userId === sale.actor.userId ? 'You' : null}
                checked={userId === view.drawer?.userId}
                onPress={() => onDrawer(userId)}
              />
            ))}
          </RadioRows>
        </View>
      )}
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
