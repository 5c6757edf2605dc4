/*
 * Shows the rep's duty day as a card with a title, one line of text and the buttons that fit the
 * moment. The parent hands in a standing, and from it plus a ticking clock the bar works out one
 * of three states: open, ended or off. That state picks the title, the line and the buttons
 * together. Each button's work goes through one runner, which shares a single busy flag and turns
 * failures into alerts. The bar keeps no copy of the day itself, so what it shows changes only
 * with a new standing or with time.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useNow } from '@/components/dates/use-now';
import { startDayHere } from '@/components/field';
import { Button, Card } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { showAlert } from '@/components/overlays/alerts';
import { formatDutyStartTime } from '@/lib/cash-up/cashier-day';
import { undoDeadlineIso } from '@/lib/field/duty-day';
import { DUTY_DAY_COPY } from '@/lib/field/duty-day-texts';
import { formatDutyCountdown, formatDutyElapsed } from '@/lib/field/home/words';
import { displayNameOf } from '@/lib/text/person-name';
import { messageOr } from '@/lib/values/error-message';
import { checkoutDutySession, confirmDutyCheckout, isGpsRequiredError, undoDutyCheckout } from '@/services/field';
import type { FieldStanding } from '@/services/field/today';
import { useAuthStore } from '@/stores/auth-store';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useThemeColor } from '@/theme/theme-store';

interface DutyDayBarProps {
  storeId: string;
  standing: FieldStanding;
  timezone: string;
}

/**
 * Side length of the avatar circle; the initials are fitted within the same number, so both change
 * together.
 */
const AVATAR = 40;

/** The rep's day: started, on it, or just ended and still to be taken back. */
export function DutyDayBar({ storeId, standing, timezone }: DutyDayBarProps) {
  const colors = useThemeColor();
  const user = useAuthStore((auth) => auth.user);
  const merchantId = useAuthStore((auth) => auth.selectedStore?.merchant_id);
  const [busy, setBusy] = useState(false);
  const { openDay, undoableDay, visit } = standing;
  // The clock ticks each second while an undo countdown is on screen, and every 20 seconds
  // otherwise, which is enough for the elapsed time of an open day.
  const now = useNow(undoableDay ? 1000 : 20_000);
  // Stays empty when there is no day to undo. An empty countdown is also what moves the bar from
  // ended to off further down.
  const left = undoableDay ? formatDutyCountdown(undoDeadlineIso(undoableDay.checkout_at), now) : '';
  const agentUserId = user?.id ?? '';
  const name = displayNameOf(user);
  // The palette is picked from the name, so a rep without one gets the colours of the fixed word
  // 'rep'.
  const avatar = getThemeAvatarPalette(name || 'rep', colors.mode === 'dark');

  // Wraps every server action of the bar. Errors end here, so the returned promise can be dropped
  // with void by the callers; title heads the alert and otherwise is the text used when the error
  // has no message of its own.
  const run = async (work: () => Promise<unknown>, title: string, otherwise: string) => {
    setBusy(true);
    try {
      await work();
    } catch (error) {
      // An error about missing GPS raises no alert from this bar; every other one does.
      if (!isGpsRequiredError(error)) showAlert(title, messageOr(error, otherwise));
    }
    // Reached after success and failure alike, because the catch above does not rethrow. Without
    // that the buttons would stay in their loading state after an error.
    setBusy(false);
  };
  const startDay = () =>
    run(
      () => startDayHere({ storeId, agentUserId, merchantId, timezone }),
      DUTY_DAY_COPY.startDayFailed,
      DUTY_DAY_COPY.couldNotStartDay,
    );
  // Does nothing without an open day. It asks nothing itself: endDay decides first whether a
  // question is needed.
  const endOpenDay = () =>
    openDay &&
    run(
      () => checkoutDutySession({ sessionId: openDay.id, storeId, agentUserId }),
      DUTY_DAY_COPY.endDayFailed,
      DUTY_DAY_COPY.couldNotEndDay,
    );
  // The visit can't be brought back with the day, so this one asks.
  const endDay = () =>
    visit
      ? showAlert(DUTY_DAY_COPY.alsoEndingTheDay, visitEndsToo(visit.customer_name), [
          { text: DUTY_DAY_COPY.stayOnTheDay, style: 'cancel' },
          { text: DUTY_DAY_COPY.endDay, style: 'destructive', onPress: () => void endOpenDay() },
        ])
      : void endOpenDay();
  // Undoing and confirming take the same arguments, so one helper serves both; the type of change
  // holds any further action to that signature. Without an undoable day no call is made.
  const changeEndedDay = (change: typeof undoDutyCheckout, title: string, otherwise: string) =>
    undoableDay && run(() => change({ sessionId: undoableDay.id, storeId, agentUserId }), title, otherwise);
  const undo = () => changeEndedDay(undoDutyCheckout, DUTY_DAY_COPY.undoFailed, DUTY_DAY_COPY.couldNotUndoEndDay);
  // Gives up the rest of the undo time, so it asks first; Cancel has no handler and leaves the
  // countdown running.
  const endNow = () =>
    showAlert(DUTY_DAY_COPY.endDayNowQuestion, DUTY_DAY_COPY.endDayNowBody, [
      { text: 'Cancel', style: 'cancel' },
      {
        text: DUTY_DAY_COPY.endDayNow,
        style: 'destructive',
        onPress: () =>
          void changeEndedDay(confirmDutyCheckout, DUTY_DAY_COPY.endDayNowFailed, DUTY_DAY_COPY.couldNotEndDayNow),
      },
    ]);

  // An open day wins over an ended one. With no open day, the bar is ended only while the
  // countdown has text, then falls back to off by itself at a later tick.
  const state = openDay ? 'open' : left ? 'ended' : 'off';
  const title = { open: DUTY_DAY_COPY.onTheDay, ended: DUTY_DAY_COPY.dayEnded, off: name || 'Your day' }[state];
  // All three texts are built on every render and one is picked, which is why openDay is read with
  // ?. even in the open entry.
  const line = {
    open: `${formatDutyStartTime(openDay?.checkin_at, timezone)} · ${formatDutyElapsed(openDay?.checkin_at, now)}`,
    ended: `Undo within ${left}`,
    off: DUTY_DAY_COPY.startDayHint,
  }[state];
  return (
    <Card accessibilityLabel={`${title}. ${line}`} style={styles.bar}>
      <View style={[styles.avatar, { backgroundColor: avatar.background }]}>
        <Initials name={name || 'U'} color={avatar.foreground} within={AVATAR} />
        <View
          style={[
            styles.pip,
            { borderColor: colors.surface, backgroundColor: openDay ? colors.success : colors.neutral },
          ]}
        />
      </View>
      <View style={[styles.words, openDay && styles.short]}>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <AppText variant="sm" style={[styles.digits, { color: colors.neutral }]}>
          {line}
        </AppText>
      </View>
      <View style={styles.actions}>
        {state === 'off' ? (
          <Button title={DUTY_DAY_COPY.startDay} loading={busy} onPress={startDay} style={styles.action} />
        ) : null}
        {state === 'open' ? (
          <Button
            title={DUTY_DAY_COPY.endDay}
            variant="secondary"
            loading={busy}
            onPress={endDay}
            style={styles.action}
          />
        ) : null}
        {state === 'ended' ? (
          <>
            <Button
              title={DUTY_DAY_COPY.endDayNow}
              variant="ghost"
              disabled={busy}
              onPress={endNow}
              style={styles.action}
            />
            <Button
              title={DUTY_DAY_COPY.undoEndDay}
              variant="secondary"
              loading={busy}
              onPress={() => void undo()}
              style={styles.action}
            />
          </>
        ) : null}
      </View>
    </Card>
  );
}

/**
 * The shop name may be null or empty; 'this shop' then keeps the sentence whole.
 */
const visitEndsToo = (shop: string | null | undefined) =>
  `The visit at ${shop || 'this shop'} ends with it. ${DUTY_DAY_COPY.alsoEndingTheDayBody}`;

/**
 * The words grow 1000 times as eagerly as the buttons, so on a shared row they take nearly all the
 * spare width. Once the buttons wrap to a row of their own, their grow of 1 has no rival and they
 * fill it. The short variant lowers the width the words ask for from 180 to 120, so the open state
 * wraps later.
 */
const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  avatar: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2, alignItems: 'center', justifyContent: 'center' },
  pip: { position: 'absolute', right: 0, bottom: 0, width: 12, height: 12, borderRadius: 6, borderWidth: 2 },
  // On a phone the buttons go under the words, and are as wide as the card.
  words: { flexGrow: 1000, flexShrink: 1, flexBasis: 180, gap: 2 },
  short: { flexBasis: 120 },
  digits: { fontVariant: ['tabular-nums'] },
  actions: { flexGrow: 1, flexDirection: 'row', gap: 8 },
  action: { flexGrow: 1 },
});
