/*
 * Asks for confirmation in a sheet, if wanted only after a phrase or a code has been typed. The
 * typed text lives here and is compared with the phrase on every render, which enables the confirm
 * button. The sheet is visible whenever it is mounted, so the parent opens and closes it by
 * rendering it or not.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button, Sheet, TextField } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';

interface ConfirmDeleteModalProps {
  title: string;
  message: string;
  confirmLabel?: string;
  /** Nothing is lost by it. */
  isHarmless?: boolean;
  busy?: boolean;
  /** Has to be typed first; capitals don't matter. */
  confirmPhrase?: string;
  /**
   * Replaces the built-in instruction above the field; it isn't shown when there is no phrase.
   */
  confirmPhraseHint?: string;
  /** The phrase is a code of letters and digits, which is shown. */
  confirmAsCode?: boolean;
  onClose(): void;
  /**
   * Gets the text as it stands in the field, or an empty string when no phrase was asked for.
   */
  onConfirm(typed: string): void;
}

/**
 * Used on both sides of the comparison, so outer spaces and capitals don't count but inner spaces
 * do.
 */
const plain = (text: string) => text.trim().toLowerCase();

/** Each opening, and each phrase, begins empty: hand over the row's id as the key. */
export function ConfirmDeleteModal({
  title,
  message,
  confirmLabel = 'Delete',
  isHarmless = false,
  busy = false,
  confirmPhrase = '',
  confirmPhraseHint,
  confirmAsCode = false,
  onClose,
  onConfirm,
}: ConfirmDeleteModalProps) {
  const colors = useThemeColor();
  const [typed, setTyped] = useState('');
  // A phrase missing or made of spaces becomes empty. The field is then left out, and the empty
  // typed text equals it, so the button is ready at once.
  const phrase = confirmPhrase.trim();
  // A running deletion can't be dismissed, either by the sheet or by "Cancel".
  const close = () => {
    if (!busy) onClose();
  };
  // The hint for a code gives only its length, as the code itself is shown below it.
  const hint =
    confirmPhraseHint ??
    (confirmAsCode ? `Type these ${phrase.length} characters to confirm` : `Type ${phrase} to confirm`);
  // A typed code is cleaned first and cut to length last, so separators use up no places: for
  // K7QX, "k7-q x9" becomes "K7QX9" and then "K7QX". Cutting first would leave "K7Q". Since other
  // characters are removed, a code containing any could never be matched. Ordinary phrases are
  // kept as typed. While busy the button's title changes, but its spoken label stays the action's
  // name.
  return (
    <Sheet
      visible
      scroll
      title={title}
      onClose={close}
      footer={
        <View style={styles.buttons}>
          <Button title="Cancel" variant="secondary" disabled={busy} onPress={close} style={styles.button} />
          <Button
            title={busy ? 'Working…' : confirmLabel}
            accessibilityLabel={confirmLabel}
            variant={isHarmless ? 'primary' : 'danger'}
            icon={isHarmless ? undefined : <Icon name="trash-outline" size={16} color={colors.primaryOnSurface} />}
            disabled={busy || plain(typed) !== plain(phrase)}
            onPress={() => onConfirm(typed)}
            style={styles.button}
          />
        </View>
      }
    >
      <View style={styles.body}>
        <AppText style={{ color: colors.neutral }}>{message}</AppText>
        {phrase ? (
          <>
            <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
              {hint}
            </AppText>
            {confirmAsCode ? (
              <AppText
                variant="xl"
                weight="bold"
                accessibilityLabel={`Confirmation code ${phrase}`}
                style={[styles.code, { color: colors.neutralStrong }]}
              >
                {phrase}
              </AppText>
            ) : null}
            <TextField
              accessibilityLabel={confirmAsCode ? 'Type the confirmation characters' : 'Type the exact name to confirm'}
              placeholder={confirmAsCode ? 'Enter characters' : phrase}
              autoCapitalize={confirmAsCode ? 'characters' : 'none'}
              autoCorrect={false}
              editable={!busy}
              value={typed}
              onChangeText={(text) =>
                setTyped(
                  confirmAsCode
                    ? text
                        .replace(/[^a-z0-9]/gi, '')
                        .toUpperCase()
                        .slice(0, phrase.length)
                    : text,
                )
              }
            />
          </>
        ) : null}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  code: { letterSpacing: 6 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
