/*
 * Shows a store code with a button that copies it, or a placeholder while there is none. A copy
 * that succeeds sets isCopied, which turns the icon into a tick until a timer sets it back.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { SignupInfoCard } from '@/components/signup';
import { useThemeColor } from '@/theme/theme-store';

const COPIED_MS = 2000;

/**
 * An undefined placeholder falls back to the dash, so a caller may pass a condition that came to
 * nothing.
 */
export function StoreCodeCard({ code, placeholder = '—' }: { code?: string | null; placeholder?: string }) {
  const colors = useThemeColor();
  const [isCopied, setIsCopied] = useState(false);
  // A second copy while the tick shows changes no state and starts no new timer: presses at 0 and
  // 1.5 seconds still end the tick at 2. The cleanup stops the timer on unmount.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  return (
    <SignupInfoCard>
      <View style={styles.row}>
        <AppText
          selectable
          variant="lg"
          weight={code ? 'bold' : 'regular'}
          style={[styles.code, { color: code ? colors.neutralStrong : colors.neutral }]}
        >
          {code ?? placeholder}
        </AppText>
        {code ? (
          <Button
            size="sm"
            variant="ghost"
            accessibilityLabel={isCopied ? 'Copied' : 'Copy store code'}
            icon={
              <Icon
                name={isCopied ? 'checkmark' : 'copy-outline'}
                size={20}
                color={isCopied ? colors.success : colors.primary}
              />
            }
            onPress={() => void copy(code).then(setIsCopied)}
          />
        ) : null}
      </View>
    </SignupInfoCard>
  );
}

/**
 * The clipboard module is loaded on demand. A failed load or write becomes false, so the result
 * can go straight into setIsCopied.
 */
const copy = (text: string) =>
  import('expo-clipboard').then(({ setStringAsync }) => setStringAsync(text)).catch(() => false);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 36, marginVertical: -4 },
  code: { flex: 1, letterSpacing: 1, fontVariant: ['tabular-nums'] },
});
