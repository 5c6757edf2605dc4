/*
 * Draws one item under review and offers the ways to settle it. A payment with orphan details gets
 * its words and choices from orphanPaymentCard; any other item is told by explainSyncReviewItem.
 * Both kinds of card share a frame and a row of choices, and the viewer's role limits what can be
 * picked. Nothing is written to the queue here: presses go to the actions object, whose busyId
 * says which item is being worked on.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, Card, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import type { GateRole } from '@/lib/permissions/roles';
import { canKeepDeviceCopy } from '@/lib/sync/outbox/queue-access';
import {
  canDecideOrphanPayment,
  isOrphanPaymentReviewItem,
  type OrphanPaymentDetails,
  orphanPaymentCard,
} from '@/lib/sync/review/allocation-review';
import type { ReviewItem } from '@/services/sync/outbox';
import { plainLanguagePushError } from '@/services/sync/outbox/wording/upload-copy';
import { canRetryBlockedOutbound } from '@/services/sync/outbox/wording/upload-rules';
import { useThemeColor } from '@/theme/theme-store';
import { ChoiceButton } from './ChoiceButton';
import { explainSyncReviewItem } from './explain';
import type { ReviewActions } from './use-review-actions';

interface ReviewCardProps {
  item: ReviewItem;
  /** The viewer's job at the open outlet. */
  role: GateRole;
  /**
   * The screen hands the same object to each card, so a card has to compare busyId with its own
   * item's id.
   */
  actions: ReviewActions;
}

export function ReviewCard(props: ReviewCardProps) {
  // Holds the payment details, or a falsy value when the item is no orphan payment or carries no
  // details. In the latter case the ordinary explanation is shown instead.
  const payment = isOrphanPaymentReviewItem(props.item) && props.item.orphanPayment;
  return payment ? <OrphanPaymentCard {...props} payment={payment} /> : <ExplanationCard {...props} />;
}

function ExplanationCard({ item, role, actions }: ReviewCardProps) {
  const colors = useThemeColor();
  const told = explainSyncReviewItem(item);
  const isBusy = actions.busyId === item.id;
  // With two versions the story itself tells of the conflict, so the error would only say it
  // again.
  const error = told.kind === 'two_versions' ? null : plainLanguagePushError(item.lastError, item.retryPolicyReason);
  const mayKeepDevice = canKeepDeviceCopy(role);
  // A side is offered unless the story hides it, and the device side also needs a role that may
  // keep it. Where only the role stands in the way, a hint below the choices says who can. With
  // both sides gone the list is empty and the question isn't asked. The as const keeps each pair a
  // tuple, so side stays 'device' or 'server'.
  const ways = [
    ...(told.hideKeepDevice || !mayKeepDevice ? [] : [['device', told.keepDevice] as const]),
    ...(told.hideKeepServer ? [] : [['server', told.keepServer] as const]),
  ];
  // Retry stands apart from the two sides: it needs a kind other than two_versions and a reason
  // that canRetryBlockedOutbound accepts, and it can be the only button when the story hides both
  // sides. additionalChanges is tested with a ternary because 0 && … would leave a bare number
  // outside a text element, which React Native rejects.
  return (
    <Frame badge={told.badge} title={told.title} subtitle={told.subtitle}>
      <Label weight="regular">{told.whatHappened}</Label>
      {item.additionalChanges ? <Hint>More changes for this record are waiting for review.</Hint> : null}
      {told.details ? <Hint variant="md">{told.details}</Hint> : null}
      {error ? (
        <AppText variant="sm" selectable style={{ color: colors.danger }}>
          {error}
        </AppText>
      ) : null}
      {told.kind !== 'two_versions' &&
      canRetryBlockedOutbound({ retryPolicyReason: item.retryPolicyReason, syncStatus: 'failed' }) ? (
        <Button
          title="Retry upload"
          variant="outline"
          disabled={isBusy}
          onPress={() => actions.retry(item)}
          style={styles.alone}
        />
      ) : null}
      {ways.length > 0 ? (
        <Choices>
          {ways.map(([side, choice]) => (
            <ChoiceButton
              key={side}
              choice={choice}
              isPrimary={side === 'device'}
              isBusy={isBusy}
              onPress={() => actions.choose(item, side, choice)}
            />
          ))}
        </Choices>
      ) : null}
      {told.hideKeepDevice || mayKeepDevice ? null : <Hint>An owner or manager can keep this phone’s version.</Hint>}
    </Frame>
  );
}

/**
 * A viewer who may not decide gets the card's notAllowed text in place of the buttons, so the
 * payment doesn't stand there without an explanation.
 */
function OrphanPaymentCard({ item, role, actions, payment }: ReviewCardProps & { payment: OrphanPaymentDetails }) {
  const card = orphanPaymentCard(payment);
  return (
    <Frame badge="Payment" title={card.title}>
      <Label weight="regular">{card.body}</Label>
      {canDecideOrphanPayment(role) ? (
        <Choices>
          {card.choices.map((choice) => {
            // Any choice other than keep_as_credit takes the tryAgain words, so a further kind of
            // choice needs its own case here or it shows under the wrong label. The same words go
            // on to decidePayment.
            const words = choice === 'keep_as_credit' ? card.keepAsCredit : card.tryAgain;
            return (
              <ChoiceButton
                key={choice}
                choice={words}
                isPrimary={choice === 'keep_as_credit'}
                isBusy={actions.busyId === item.id}
                onPress={() => actions.decidePayment(item, choice, words)}
              />
            );
          })}
        </Choices>
      ) : (
        <Hint>{card.notAllowed}</Hint>
      )}
    </Frame>
  );
}

/**
 * The children land directly in the card, whose gap of 12 spaces them; those that render null take
 * up no gap. A null or blank subtitle is left out.
 */
function Frame(props: { badge: string; title: string; subtitle?: string | null; children: ReactNode }) {
  return (
    <Card style={styles.card}>
      <StatusBadge label={props.badge} tone="warning" style={styles.alone} />
      <View>
        <Label role="heading" aria-level={2} variant="lg">
          {props.title}
        </Label>
        {props.subtitle ? <Hint>{props.subtitle}</Hint> : null}
      </View>
      {props.children}
    </Card>
  );
}

/**
 * The fragment keeps the question and the row of buttons separate children of the card, so its gap
 * falls between them. The question is drawn even over an empty row, which is why ExplanationCard
 * first checks that there are ways.
 */
function Choices({ children }: { children: ReactNode }) {
  return (
    <>
      <Label>What do you want to do?</Label>
      <View style={styles.choices}>{children}</View>
    </>
  );
}

/**
 * A column stretches its children by default; alone keeps the badge and the retry button at their
 * own width.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  alone: { alignSelf: 'flex-start' },
  choices: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
