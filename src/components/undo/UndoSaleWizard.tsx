/*
 * Leads from what happened through items, money and reason to a preview, and then to a result
 * page. Each render works out the answers afresh from the state, and `undoSaleChoice` turns them
 * into the choice that the later pages draw. The pages are tested in order, so one that still
 * lacks something is drawn in place of a later one, whatever `step` says. Posting sends the
 * answers and any approval under one `undoId`, and a refusal that is read afterwards takes the
 * place of the result.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { Banner, Button, EmptyState } from '@/components/kit';
import { RadioRow } from '@/components/kit/RadioRow';
import { showAlert } from '@/components/overlays/alerts';
import { StepActions } from '@/components/payments/StepActions';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { newId } from '@/lib/ids';
import { formatCurrency } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { enteredQuantity } from '@/lib/quantities/entry';
import { UNDO_NEEDS_ONLINE, type UndoApproval, type UndoResult, undoStep5, undoStep6 } from '@/lib/sales/undo/preview';
import {
  conditionOf,
  isWalkInUndo,
  type UndoOptionId,
  type UndoRefundMethod,
  type UndoSaleInput,
} from '@/lib/sales/undo/sale';
import {
  allComesBackGood,
  type UndoAnswers,
  undoSaleChoice,
  undoStep1,
  undoStep2,
  undoStep3,
} from '@/lib/sales/undo/steps';
import { messageOr } from '@/lib/values/error-message';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables';
import { loadUndoSaleScreenInput, postUndoSale, readUndoRefusal } from '@/services/sales/undo';
import { Hint } from './parts';
import { DoneStep } from './steps/DoneStep';
import { ItemsStep, type LineAnswer } from './steps/ItemsStep';
import { MoneyStep } from './steps/MoneyStep';
import { PreviewStep } from './steps/PreviewStep';
import { type ReasonAnswer, ReasonStep } from './steps/ReasonStep';
import { WizardFrame } from './WizardFrame';

const STEPS = 6;
/**
 * Lies under the first change to a line, which may bring just one of the fields.
 */
const UNANSWERED: LineAnswer = { text: '', condition: 'sellable', staffPlaceId: null };
const NO_REASON: ReasonAnswer = { reasonCode: null, otherText: '' };
const NOT_SUPPLIED: ReasonAnswer = { reasonCode: 'other', otherText: 'Not supplied' };
const PIN_NOTES = { owner: 'Needs the owner’s PIN', manager: 'Needs a manager’s PIN' };

interface UndoSaleWizardProps {
  /** As it was when the wizard opened. All steps plan on this copy. */
  sale: UndoSaleInput;
  storeId: string;
  currency: string;
  /** What happened, where the person has said so before. */
  begunWith?: UndoOptionId;
  onClose(): void;
  onRestart(): void;
  onTimeline?(): void;
}

/** Holds the answers and draws what the undo rules make of them. It decides nothing itself. */
export function UndoSaleWizard(props: UndoSaleWizardProps) {
  const { sale, storeId, currency, onClose, onRestart, onTimeline } = props;
  // The first page says what stands against it, as a missing network.
  const offered = sale.connectivity === 'online' ? undoStep1(sale).options : [];
  // An earlier answer counts only if it is offered and allowed now. Otherwise it becomes null and
  // the wizard opens on the first page, as it does when the sale was loaded offline.
  const begunWith = offered.find(({ id, allowed }) => allowed && id === props.begunWith)?.id ?? null;
  // Made once for each mounted wizard, so pressing again after a failure posts under the same id.
  const [undoId] = useState(newId);
  const [step, setStep] = useState(begunWith ? 2 : 1);
  const [option, setOption] = useState(begunWith);
  // By line id. A line appears here once something about it was answered, and a single entry is
  // enough for closing to ask first.
  const [lines, setLines] = useState<Record<string, LineAnswer>>({});
  const [refundMethod, setRefundMethod] = useState<UndoRefundMethod | null>(null);
  const [drawerUserId, setDrawerUserId] = useState<string | null>(null);
  const [reason, setReason] = useState(begunWith === 'refund_unsupplied' ? NOT_SUPPLIED : NO_REASON);
  const [approval, setApproval] = useState<UndoApproval | null>(null);
  const [isPosting, setIsPosting] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [result, setResult] = useState<UndoResult | null>(null);
  const { isOnline } = useNetworkStatus();
  // Reads the sale anew while the preview is up. The copy stays the basis of the plan, and this
  // one goes to `undoStep5` beside it as `currentSale`.
  const latest = useLocalData(step === 5 && !result ? sale.saleId : null, PAYMENT_WRITE_TABLES, () =>
    loadUndoSaleScreenInput({ storeId, saleId: sale.saleId, actor: sale.actor }),
  );

  // It is sent at once, and a colleague may have been quicker.
  const refusal = useLocalData(result && undoId, ['transactions', 'sales'], () => readUndoRefusal(undoId, sale.saleId));

  const saleLabel = `Sale #${formatShortOrderReference(sale.saleId)}`;
  // Shared by all pages. Step 3 of 6 fills half the bar, and a result fills it whole. While
  // posting, closing does nothing; after a result it no longer asks.
  const frame = {
    subject: `Undo sale · #${formatShortOrderReference(sale.saleId)} · ${formatCurrency(sale.totalCents, currency)}`,
    progress: result ? 1 : step / STEPS,
    holds: !isPosting && !result && Object.keys(lines).length > 0 && 'This sale isn’t undone yet.',
    onClose: () => !isPosting && onClose(),
  };
  // Going back from the preview to the reason keeps the approval, as 4 is not below 4; going on to
  // the items or the money drops it.
  const goTo = (next: number) => {
    // A PIN approves these goods and this money, and no others.
    if (next < 4) setApproval(null);
    setFailure(null);
    setStep(next);
  };
  // The footer of the items, money and reason pages. Next stops at 5, because the last page is
  // drawn from `result` and not from a step number.
  const onward = (canKeep: boolean) => (
    <StepActions
      title="Next"
      isBusy={false}
      disabled={!canKeep}
      onBack={() => goTo(step - 1)}
      onPress={() => goTo(Math.min(5, step + 1))}
    />
  );

  // Tested before the result, since a refusal may turn up while the result page is already
  // showing.
  if (refusal.data) {
    return (
      <WizardFrame {...frame} title="Not accepted" footer={<Button size="lg" title="Close" onPress={onClose} />}>
        <Banner tone="danger">{refusal.data.reason}</Banner>
        <Hint>
          {refusal.data.isMoneyOwed && !isWalkInUndo(sale)
            ? 'The sale stands as it was. The money counts as given back, and the customer owes it again. If you have it, record it as a payment.'
            : 'The sale stands as it was. Give no money for it, or take back what you gave.'}
        </Hint>
      </WizardFrame>
    );
  }
  if (result) {
    return (
      <WizardFrame {...frame} title={result.title} footer={<Button size="lg" title="Done" onPress={onClose} />}>
        <DoneStep view={result} saleLabel={saleLabel} />
      </WizardFrame>
    );
  }

  // Past this point `option` is set, which the answers below rely on.
  if (step === 1 || !option) {
    const view = undoStep1(sale);
    const timeline = view.showTimeline && onTimeline && <Button size="lg" title="View timeline" onPress={onTimeline} />;
    return (
      <WizardFrame {...frame} title={view.title} footer={timeline}>
        {view.nothingReason && <EmptyState title={view.nothingReason} />}
        {!isOnline && !view.nothingLeft && <Banner tone="warning">{UNDO_NEEDS_ONLINE}</Banner>}
        {view.options.map(({ id, label, allowed, reason: refusal, needsPin }) => (
          <RadioRow
            key={id}
            label={label}
            hint={refusal ?? (needsPin ? PIN_NOTES[needsPin] : null)}
            checked={id === option}
            disabled={!allowed}
            onPress={() => {
              setOption(id);
              // Fills in the reason only where none was chosen, so one picked by hand stays.
              // Leaving this option for another empties the reason again.
              if (id === 'refund_unsupplied' && !reason.reasonCode) setReason(NOT_SUPPLIED);
              // It was said of goods that never came.
              if (id !== 'refund_unsupplied' && option === 'refund_unsupplied') setReason(NO_REASON);
              goTo(2);
            }}
          />
        ))}
      </WizardFrame>
    );
  }

  // Works the typed text out into a quantity on each render. What gives no quantity counts as 0,
  // and the text itself does not go into the pick.
  const picks = Object.entries(lines).map(([lineId, { text, ...line }]) => ({
    ...line,
    lineId,
    quantity: enteredQuantity(text) ?? 0,
  }));
  const answers: UndoAnswers = { option, picks, refundMethod, drawerUserId, ...reason };
  if (step === 2) {
    const view = undoStep2(sale, answers);
    return (
      <WizardFrame {...frame} title={view.title} footer={onward(view.canKeep)}>
        <ItemsStep
          sale={sale}
          view={view}
          answers={lines}
          takesEverything={option !== 'return_some'}
          currency={currency}
          onChange={(id, change) => setLines((all) => ({ ...all, [id]: { ...UNANSWERED, ...all[id], ...change } }))}
        />
      </WizardFrame>
    );
  }

  // The approver's role goes in as well, so the choice is worked out again once a PIN is accepted.
  const choice = undoSaleChoice(sale, answers, approval?.role, currency);
  // Without a choice the later pages have nothing to draw, so this one stands in for them and its
  // Next stays disabled.
  if (step === 3 || !choice) {
    const view = undoStep3(sale, answers, currency);
    return (
      <WizardFrame {...frame} title={view.title} footer={onward(choice !== null)}>
        <MoneyStep sale={sale} view={view} onMethod={setRefundMethod} />
      </WizardFrame>
    );
  }

  // Takes the reason at once if it is the same as before, if it leaves goods sellable, or if the
  // lines are not all coming back good. Otherwise the reason speaks against goods that are marked
  // as good, and the person is asked which of the two holds.
  const chooseReason = (chosen: ReasonAnswer) => {
    const condition = conditionOf(chosen.reasonCode);
    const isOther = chosen.reasonCode !== reason.reasonCode;
    if (!isOther || condition === 'sellable' || !allComesBackGood(choice)) return setReason(chosen);
    const writeOff = () => {
      // Covers the lines of the choice, also those without an answer of their own, for which
      // UNANSWERED supplies the fields. The new condition comes last and wins: a line with the
      // text "2" marked sellable keeps its "2" and changes its condition.
      const marked = choice.lines.map(({ lineId }) => [lineId, { ...UNANSWERED, ...lines[lineId], condition }]);
      setLines({ ...lines, ...Object.fromEntries(marked) });
      // The approval was given for the lines as they stood before.
      setApproval(null);
      setReason(chosen);
    };
    // No reason is set while the question is open, so Cancel leaves it unanswered. Picking the
    // same reason again then counts as a change and asks once more.
    setReason({ ...chosen, reasonCode: null });
    const eachItem = 'To answer for each item, or to change it later, go back to “Pick items & quantity”.';
    showAlert('Can these goods be sold again?', eachItem, [
      { text: 'No, write them off', onPress: writeOff },
      { text: 'Yes, sell them again', onPress: () => setReason(chosen) },
      { text: 'Cancel', style: 'cancel' },
    ]);
  };
  // An order is cancelled as a whole, and nobody was asked for the state of its goods.
  const isSoldAgain =
    choice.skipsItemStep &&
    conditionOf(reason.reasonCode) !== 'sellable' &&
    choice.lines.some(({ sellable }) => sellable);
  // If stock was taken for the sale, undoing puts the goods back; if not, they never left the
  // shelf figures and stay.
  const stockNote = `The goods ${sale.stockTaken ? 'go back' : 'stay'} on sale all the same.`;
  // Also drawn in place of the preview for as long as the reason cannot be kept.
  if (step === 4 || !choice.reason.canKeep) {
    return (
      <WizardFrame {...frame} title={choice.reason.title} footer={onward(choice.reason.canKeep)}>
        <ReasonStep
          storeId={storeId}
          view={choice.reason}
          stockNote={isSoldAgain ? stockNote : null}
          answer={reason}
          approval={approval}
          onChange={chooseReason}
          onApproved={(accepted) => {
            setApproval(accepted);
            // Moves on only from this page. The step is looked up when the approval arrives, so a
            // person who has gone back meanwhile is not pulled forward.
            setStep((at) => (at === 4 ? 5 : at));
          }}
        />
      </WizardFrame>
    );
  }

  // The preview and the result page are made from this same request, so both speak of the same
  // goods and money.
  const request = { sale, choice, approval, currencyCode: currency };
  // While it is being posted the sale changes, by this very undo.
  const current = (!isPosting && latest.data) || sale;
  // The connection comes after the spread and wins: the loaded sale holds the state at the time of
  // reading, while this follows the network.
  const view = undoStep5({ ...request, currentSale: { ...current, connectivity: isOnline ? 'online' : 'offline' } });
  const post = () => {
    setIsPosting(true);
    setFailure(null);
    // The failure handler stands beside the success handler, so it answers for the posting alone.
    // After a failure the preview stays with all answers and shows the message, and the button can
    // be pressed again.
    void postUndoSale(storeId, { undoId, sale, answers, approval })
      .then(
        () => setResult(undoStep6(request)),
        (error) => setFailure(messageOr(error, 'Could not undo this sale.')),
      )
      .finally(() => setIsPosting(false));
  };
  // Starting again makes the parent drop its copy and load a new one. That unmounts the wizard, so
  // the answers, the approval and the `undoId` go with it.
  const footer = view.mustRestart ? (
    <Button size="lg" title="Start again" onPress={onRestart} />
  ) : (
    <StepActions
      title={view.confirm.label}
      variant={view.confirm.tone === 'cancel' ? 'danger' : 'primary'}
      isBusy={isPosting}
      disabled={!view.canContinue || latest.status === 'loading'}
      onBack={() => goTo(4)}
      onPress={post}
    />
  );
  return (
    <WizardFrame {...frame} title={view.title} footer={footer}>
      <PreviewStep sale={sale} view={view} failure={failure} onDrawer={setDrawerUserId} />
    </WizardFrame>
  );
}
