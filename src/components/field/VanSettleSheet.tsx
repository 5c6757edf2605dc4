/*
 * Lets a van's goods and cash be counted and sends the result as a weekly count, a settlement or a
 * forced release. The outer sheet first reads what was typed earlier and then the figures of the
 * van, and holds on to the first figures it gets. The form begins with both and keeps what is
 * typed along with the figures it was counted against. A press checks the input, asks for the
 * figures again, and sends if no goods have moved; otherwise the goods that moved are to be
 * counted again.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { Loaded } from '@/components/data/Loaded';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, EmptyState, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { Note } from '@/components/payments/Note';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { saysNothing } from '@/lib/api/api-error';
import { parseCountedCents } from '@/lib/cash-up/summary';
import { nowIso } from '@/lib/dates/time';
import {
  movedSince,
  readTypedVanCount,
  type VanSettleDraft,
  type VanSettleLine,
  type VanSettleMode,
} from '@/lib/field/van-counts';
import { newId } from '@/lib/ids';
import { inParts } from '@/lib/quantities/base';
import { enteredQuantity } from '@/lib/quantities/entry';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { messageOr } from '@/lib/values/error-message';
import {
  forceReleaseVan,
  loadVanSettleDraft,
  queueOwnVanCount,
  readCountAgain,
  settleVan,
} from '@/services/stock/vans';
import { keepDocument, loadKeptDocument } from '@/services/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { typedBefore, useKeepVanCount, useVanCountName } from './kept-van-count';

export interface VanHolder {
  userId: string;
  displayName: string;
}

export interface VanSettleSheetProps {
  storeId: string;
  /** Whose van it is. */
  holder: VanHolder;
  mode: VanSettleMode;
  /** Of a draft or a count that was sent back, which is made again. */
  countId?: string;
  onClose(): void;
  onDone(): void;
}

/**
 * Looked up by the mode, both while the figures load and in the form, so a new mode needs its
 * words here as well as its own way of sending in `submit`.
 */
const WORDS = {
  weekly: {
    title: 'Count the van',
    about: 'Count what is in the van, and the cash you carry. The goods stay with you.',
    submit: 'Send count',
  },
  settle: {
    title: 'Settle van',
    about: 'What you count goes back to the shop floor. What is missing is written off.',
    submit: 'Settle van',
  },
  force_release: {
    title: 'Force-release van',
    about: 'What you count goes back to the shop floor. The rest is marked as lost, and the van is free again.',
    submit: 'Force-release',
  },
} as const;

interface Opened {
  van: VanSettleDraft;
  /** What the count said that is made again. */
  countedAgain: Readonly<Record<string, string>>;
}

/** Counts a van: by its sales rep every week, or by the manager who takes the goods back. */
export function VanSettleSheet(props: VanSettleSheetProps) {
  const { storeId, holder, mode, countId, onClose } = props;
  // The mode and the signed-in user are part of the name. A rep's own count and a manager's
  // settlement of the same van are therefore kept apart.
  const keptName = useVanCountName(storeId, holder.userId, mode);
  const draft = useServerData(`van:${storeId}:${holder.userId}:${mode}`, async () => {
    // Has to be finished before the form is mounted: `typedBefore` reads the kept documents from
    // memory, at once, and would find nothing there.
    await loadKeptDocument(keptName);
    const van = await loadVanSettleDraft(storeId, holder.userId, mode);
    return { van, countedAgain: countId ? await readCountAgain(countId, van) : {} };
  });
  // What was typed belongs to the figures that the sheet opened with.
  const [opened, setOpened] = useState<Opened>();
  // Set while rendering, which React answers with another render straight away; the check for
  // `opened` keeps that from going round for ever. Figures that are loaded later don't replace
  // these, or a typed 28 would suddenly stand against another number than the one it was counted
  // for.
  if (!opened && draft.status === 'ready') setOpened(draft.data);
  if (opened) return <CountForm {...props} {...opened} keptName={keptName} />;
  return (
    <Sheet visible title={WORDS[mode].title} onClose={onClose}>
      {draft.status === 'failed' ? (
        <EmptyState
          icon="alert-circle-outline"
          title={draft.error.message}
          actionLabel="Try again"
          onAction={draft.retry}
        />
      ) : (
        <Loaded from={draft} what="the van">
          {() => null}
        </Loaded>
      )}
    </Sheet>
  );
}

function CountForm({
  storeId,
  holder,
  mode,
  countId,
  onClose,
  onDone,
  van: opened,
  countedAgain,
  keptName,
}: VanSettleSheetProps & Opened & { keptName: string }) {
  // Changes when a press finds that goods have moved, and the next press then compares with the
  // newer figures.
  const [draft, setDraft] = useState(opened);
  // By product, with a sign: above zero was loaded, below zero left the van.
  const [moved, setMoved] = useState<ReadonlyMap<string, number>>(new Map());
  const { money, currencyCode } = useOutletMoney();
  // One id for as long as the form is open. When an answer is lost, the next press repeats the
  // same settlement under it; a new id for each press would make it a second one.
  const [id] = useState(() => countId ?? newId());
  // Worked out once, for the first values of the fields below. From then on the form itself writes
  // to the kept document, so reading it again would give back its own text.
  const [before] = useState(() => typedBefore(keptName, opened, countedAgain));
  const [quantities, setQuantities] = useState(before.quantities);
  const [cash, setCash] = useState(before.cash);
  const [reason, setReason] = useState(before.reason);
  const [problem, setProblem] = useState('');
  // An earlier press may have settled the van, which is empty by that. The server knows the same figures again.
  const [isUnanswered, setIsUnanswered] = useState(false);
  const [busy, run] = useOneAtATime();
  const words = WORDS[mode];
  const { cashExpectedCents: cashExpected } = draft;
  // An empty field is null and not 0: nothing counted shows no gap, while a typed 0 is told as
  // short by all that is expected.
  const counted = cash?.trim() ? parseCountedCents(cash) : null;
  // Goods that were filled in from the earlier count are still the very same object, and nobody
  // has typed them here. The first change makes a new object, and from then on they count. So
  // opening a count again and closing it asks no question and keeps nothing.
  const isTyped = [cash, reason, ...(quantities === countedAgain ? [] : Object.values(quantities))].some((typed) =>
    typed?.trim(),
  );
  useKeepVanCount(keptName, isTyped ? { quantities, cash, reason } : null, draft);
  // Closing on purpose gives up the count, so the kept text goes too. That is unlike an
  // application that ends, after which the text is still there.
  const close = async () => {
    if (isTyped && !(await askToDrop('What you have counted is gone then.'))) return;
    keepDocument(keptName, null);
    onClose();
  };

  const submit = async () => {
    const figures = readTypedVanCount(mode, draft, { quantities, cash, reason });
    if ('problem' in figures) return setProblem(figures.problem);
    setProblem('');
    // A colleague may have loaded the van since it was counted, and what was loaded isn't missing.
    const now = isUnanswered ? draft : await loadVanSettleDraft(storeId, holder.userId, mode).catch(() => draft);
    const movedNow = movedSince(draft.lines, now.lines);
    setMoved(movedNow);
    if (movedNow.size > 0) {
      setDraft(now);
      // Empties the fields of the goods that moved and leaves the others and the cash as typed.
      // Nothing is sent by this press; the rep counts those goods and presses again.
      setQuantities(Object.fromEntries(Object.entries(quantities).filter(([productId]) => !movedNow.has(productId))));
      const names = now.lines.filter(({ productId }) => movedNow.has(productId)).map(({ name }) => name);
      // Goods that have no line in the new figures can't be named or counted, so the request to
      // count again is left out if no name remains.
      const again = names.length > 0 ? ` Count again: ${names.join(', ')}.` : '';
      return setProblem(`Goods moved while you were counting.${again}`);
    }
    const count = { id, locationId: draft.vanId, repUserId: holder.userId, lines: draft.lines, ...figures };
    const settlement = { ...count, lastCountId: draft.lastCountId };
    try {
      // The weekly count is queued with the time of this press as its cutoff. The other two go by
      // `settlement`, which also names the last count that the figures were based on.
      if (mode === 'weekly') await queueOwnVanCount({ ...count, storeId, cutoff: nowIso() });
      else if (mode === 'settle') await settleVan(storeId, settlement);
      else await forceReleaseVan(storeId, { ...settlement, reason: reason.trim() });
    } catch (error) {
      // Set anew by each failure. A refusal that says something turns it off, and the next press
      // asks for fresh figures again.
      setIsUnanswered(saysNothing(error));
      return setProblem(messageOr(error, 'Something went wrong.'));
    }
    // Reached after success alone. A failed press returns above, and what was typed stays kept.
    keepDocument(keptName, null);
    onDone();
  };

  return (
    <Sheet
      visible
      scroll
      title={words.title}
      onClose={() => void close()}
      footer={
        <View>
          {problem ? <Banner tone="danger">{problem}</Banner> : null}
          <SheetActions title={words.submit} loading={busy} onPress={() => run(submit)} onCancel={() => void close()} />
        </View>
      }
    >
      <View style={styles.fields}>
        <Note>{[draft.vanName, mode !== 'weekly' && holder.displayName].filter(Boolean).join(' · ')}</Note>
        <Note>{words.about}</Note>
        {draft.pendingReviewId ? (
          <Banner>A count of this van is waiting for a review. This takes its place.</Banner>
        ) : null}
        {draft.lines.length === 0 ? <Note>There is no stock in the van.</Note> : null}
        {draft.lines.map((line) => (
          <CountedLine
            key={line.productId}
            line={line}
            typed={quantities[line.productId]}
            moved={moved.get(line.productId)}
            disabled={busy}
            onChange={(typed) => {
              setProblem('');
              // Goods sold in parts are read as a weight in the manner of the outlet's currency
              // before they are stored: with francs, “1,255” is 1.255 and not 1255. Whole goods
              // keep the text as it is.
              const quantity = line.takesParts ? typedWeight(typed, currencyCode) : typed;
              setQuantities({ ...quantities, [line.productId]: quantity });
            }}
          />
        ))}
        <TextField
          label={`Cash counted (${currencyCode})`}
          currency={currencyCode}
          value={cash ?? ''}
          keyboardType="decimal-pad"
          editable={!busy}
          onChangeText={(text) => {
            setProblem('');
            setCash(text);
          }}
        />
        {cashExpected === null ? (
          <Note>What it should be is known once you are online and everything is sent.</Note>
        ) : (
          <Note>{`Should be ${money(cashExpected)}${counted === null ? '' : gapOf(counted - cashExpected, money)}`}</Note>
        )}
        {mode === 'force_release' ? (
          <TextField label="Why can't they come in?" value={reason} editable={!busy} onChangeText={setReason} />
        ) : null}
      </View>
    </Sheet>
  );
}

/** " · 2 short"; nothing without a difference. */
function gapOf(difference: number, format: (size: number) => string): string {
  // The difference is what was counted less what was expected. The word carries the sign, so 1255
  // − 1250 gives " · 5 over" and 1250 − 1255 gives " · 5 short".
  if (difference === 0) return '';
  return ` · ${format(Math.abs(difference))} ${difference < 0 ? 'short' : 'over'}`;
}

interface CountedLineProps {
  line: VanSettleLine;
  typed: string | undefined;
  /** While it was counted. */
  moved?: number;
  disabled: boolean;
  onChange(typed: string): void;
}

function CountedLine({ line, typed, moved = 0, disabled, onChange }: CountedLineProps) {
  const colors = useThemeColor();
  // Text that gives no quantity becomes NaN, which hides the gap. A line that isn't counted yet is
  // thus not told as short.
  const quantity = enteredQuantity(typed ?? '') ?? Number.NaN;
  // Brings the expected amount into the loose unit, if there is one, as the typed number is in
  // that unit too and the two are subtracted below.
  const expected = inParts(line.expected, line.loose?.part);
  const unit = line.loose ? ` ${line.loose.name.toLowerCase()}` : '';
  // Rounding to four places takes off what binary fractions leave behind: 0.3 − 0.1 is
  // 0.19999999999999998 and is told as 0.2. It also lets a tiny remainder count as no difference.
  const gap = Number.isFinite(quantity) ? gapOf(Number((quantity - expected).toFixed(4)), String) : '';
  return (
    <View style={styles.line}>
      <View style={styles.words}>
        <AppText weight="medium" style={{ color: colors.neutralStrong }}>
          {line.name}
        </AppText>
        <Note>{`Should be ${expected}${unit}${line.packs ?? ''}${gap}`}</Note>
        {moved === 0 ? null : (
          <AppText style={{ color: colors.warningStrong }}>
            {`${Math.abs(moved)}${unit} ${moved > 0 ? 'were loaded' : 'left the van'} meanwhile`}
          </AppText>
        )}
      </View>
      <TextField
        accessibilityLabel={`${line.name}, counted`}
        value={typed ?? ''}
        keyboardType="decimal-pad"
        editable={!disabled}
        onChangeText={onChange}
        containerStyle={styles.quantity}
        inputStyle={styles.figure}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0 },
  quantity: { width: 104 },
  figure: { textAlign: 'right', fontVariant: ['tabular-nums'] },
});
