/*
 * Lets a seller enter the cash in their drawer, compares it with what the summary expects and
 * saves the count. The typed text is the source: cents, variance and the question about older cash
 * are worked out from it on each render. Saving passes a lock, then a confirmation if the amount
 * is far off, then the service. The outcome takes the place of the variance until the person types
 * again or leaves the screen.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { announceCashierDay } from '@/components/cash-up/use-cashier-day-started';
import { useIsInFront } from '@/components/data/in-front';
import { Banner, Button, Card, TextField } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import { confirm } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { parseCountedCents } from '@/lib/cash-up/summary';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { getCurrencySymbol } from '@/lib/money';
import { messageOr } from '@/lib/values/error-message';
import { createCashCounter } from '@/services/reports/cash-up/save';
import type { LoadedCashUps } from '@/services/reports/cash-up/summary';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { Variance, varianceText } from './Variance';

/** Beyond that it is rather a slip of the finger, as a nought too many, than missing money. */
const isNearExpected = (countedCents: number, expectedCents: number): boolean =>
  countedCents >= expectedCents / 2 && countedCents <= Math.max(0, expectedCents) * 2;

/**
 * The summary is read afresh on each render, so a newer one changes the expected amount under a
 * count already typed.
 */
export function CountForm({ summary, timezone }: { summary: LoadedCashUps; timezone: string }) {
  const colors = useThemeColor();
  const { storeId, money, currencyCode } = useOutletMoney();
  // Passed uncalled, so React runs it once and keeps the function it returns for the life of the
  // form. Calling it here would make a new counter on every render.
  const [saveCount] = useState(createCashCounter);
  const [typed, setTyped] = useState('');
  const [includesOlderCash, setIncludesOlderCash] = useState(false);
  // Null means there is nothing to report, and the live variance shows. A saved outcome also
  // disables the button.
  const [outcome, setOutcome] = useState<{ isSaved: boolean; text: string } | null>(null);
  const [busy, setBusy] = useState(false);
  // A ref because it changes at once. Two quick taps could both see the old busy state, and busy
  // stays false while the confirmation is open.
  const isSaving = useRef(false);

  const countedCents = parseCountedCents(typed);
  // With 120.00 from this period and 50.00 of older cash, the switch moves the expected amount
  // from 120.00 to 170.00.
  const expectedCents = summary.cashExpectedCents + (includesOlderCash ? summary.olderCashCents : 0);
  // Null hides the variance, both for text that is no amount and for a blank field, so an
  // untouched form does not claim that money is missing.
  const overCents = typed.trim() === '' || countedCents === null ? null : countedCents - expectedCents;
  // Asks only on an exact match: 170.00 counted against 120.00 is over by just the older 50.00.
  // Once the older cash is included the surplus is 0 and the question goes away.
  const isOlderCashOver = !includesOlderCash && summary.olderCashCents > 0 && overCents === summary.olderCashCents;

  async function save() {
    if (isSaving.current) return;
    // Returns before the lock is taken, so there is nothing to release.
    if (countedCents === null) return setOutcome({ isSaved: false, text: 'Enter the cash you counted.' });
    isSaving.current = true;
    // The confirmation opens only if the amount is far off. With 120.00 expected, 60.00 to 240.00
    // passes straight through. With 0 or less expected, only a count of 0 does.
    const isMeant = isNearExpected(countedCents, expectedCents) || (await confirmCount(countedCents));
    if (!isMeant) {
      // The lock has to be released here too, or the button would stay dead after "Count again".
      // The typed amount is left for correcting.
      isSaving.current = false;
      return;
    }
    setBusy(true);
    setOutcome(null);
    // Both outcomes are handled in then, so the lock and the busy state below are released after a
    // failure as well. The failed count stays in the field.
    await saveCount({ storeId, countedCents, includesOlderCash }).then(
      () => {
        setOutcome({ isSaved: true, text: 'Saved. It will upload when you are online.' });
        announceCashierDay();
        // Not through type, which would also clear the outcome, and with it the saved message and
        // the block on a second tap.
        setTyped('');
        // The older cash has been settled by this count, so the next one starts without it.
        setIncludesOlderCash(false);
      },
      (error) => setOutcome({ isSaved: false, text: messageOr(error, 'Could not save the cash up.') }),
    );
    isSaving.current = false;
    setBusy(false);
  }

  // Defined below save, yet ready by the time a tap calls it. The variance is spelled out so that
  // a slip shows: 500.00 against 50.00 reads as 450.00 over.
  const confirmCount = (cents: number) =>
    confirm(
      'Save this count?',
      `You counted ${money(cents)}: ${varianceText(cents - expectedCents, money)}. This can’t be changed later.`,
      { confirmText: 'Save', cancelText: 'Count again' },
    );

  // Typing takes back the last outcome, which brings the variance back and, after a save, makes
  // the button usable for another count.
  const type = (text: string) => {
    setTyped(text);
    setOutcome(null);
  };
  // A second tap must not record an empty drawer after the real count.
  const isDone = outcome?.isSaved === true;
  // Sets state while rendering, which React answers by rendering again at once. The check on
  // outcome ends that after one round. The hook stands first so that it runs every time; behind
  // the check it would be skipped whenever there is no outcome.
  if (!useIsInFront() && outcome) setOutcome(null);
  return (
    <Card style={styles.card}>
      <View role="group" aria-label={`Expected cash ${money(expectedCents)}`} style={styles.head}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          Expected cash
        </AppText>
        <FittedFigure
          text={money(expectedCents)}
          smallest={0.5}
          style={[styles.total, { color: colors.neutralStrong }]}
        />
        <Hint>
          Only what you took yourself since {formatStoreDateTime(summary.periodStart, timezone)}, less refunds and
          without delivery fees.
          {summary.isFromDevice ? ' Worked out on this device.' : ''}
          {summary.openingFloatCents === null
            ? ' Count without the change money you started with.'
            : ` Opening float ${money(summary.openingFloatCents)}.`}
        </Hint>
      </View>
      {summary.olderCashCents > 0 || includesOlderCash ? (
        <SwitchRow
          label={`Include ${money(summary.olderCashCents)} of older cash that was never counted`}
          value={includesOlderCash}
          onChange={setIncludesOlderCash}
        />
      ) : null}
      <TextField
        label={`Cash counted (${getCurrencySymbol(currencyCode)})`}
        placeholder="0.00"
        inputMode="decimal"
        currency={currencyCode}
        value={typed}
        onChangeText={type}
        onSubmitEditing={() => isDone || void save()}
        inputStyle={styles.amount}
      />
      <View aria-live="polite" style={[styles.verdict, summary.olderCashCents > 0 && styles.verdictAndQuestion]}>
        {outcome ? <Banner tone={outcome.isSaved ? 'success' : 'danger'}>{outcome.text}</Banner> : null}
        {!outcome && overCents !== null ? <Variance cents={overCents} variant="md" /> : null}
        {!outcome && isOlderCashOver ? (
          <View style={styles.question}>
            <AppText style={[styles.words, { color: colors.neutralStrong }]}>
              {`Is the ${money(summary.olderCashCents)} from before in it?`}
            </AppText>
            <Button title="Yes" variant="outline" onPress={() => setIncludesOlderCash(true)} />
          </View>
        ) : null}
      </View>
      <Button title="Save cash up" size="lg" fullWidth loading={busy} disabled={isDone} onPress={() => void save()} />
    </Card>
  );
}

/**
 * The verdict keeps its height while empty, so a variance that appears during typing does not push
 * the save button down.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  head: { gap: 2 },
  total: { fontSize: FONT_SIZE.xl + 12, fontWeight: '700', letterSpacing: -1, fontVariant: ['tabular-nums'] },
  amount: { fontSize: FONT_SIZE.lg, fontWeight: '600' },
  verdict: { minHeight: 24, gap: 8 },
  /** Else a second tap on "Yes" would save the count. */
  verdictAndQuestion: { minHeight: 76 },
  question: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flexShrink: 1 },
});
