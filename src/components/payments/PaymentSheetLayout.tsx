import type { ReactNode, Ref } from 'react';
import {
  type DimensionValue,
  KeyboardAvoidingView,
  Platform,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';

const FOOTER_PADDING = 12;

export function resolvePaymentSheetFooterBottomInset(
  inset: number,
  apply = true,
  platform = 'android',
): DimensionValue {
  return apply ? bottomSafePadding(inset, FOOTER_PADDING, platform) : FOOTER_PADDING;
}

interface PaymentSheetLayoutProps {
  header?: ReactNode;
  children: ReactNode;
  footer?: ReactNode;
  style?: StyleProp<ViewStyle>;
  scrollStyle?: StyleProp<ViewStyle>;
  scrollRef?: Ref<ScrollView>;
  showsVerticalScrollIndicator?: boolean;
  contentContainerStyle?: StyleProp<ViewStyle>;
  keyboardVerticalOffset?: number;
  applyFooterBottomInset?: boolean;
  keyboardAvoiding?: boolean;
  testID?: string;
}

/** A header, a body that scrolls, and the actions, which never scroll out of reach. */
export function PaymentSheetLayout(props: PaymentSheetLayoutProps) {
  const { header, footer, showsVerticalScrollIndicator = false, keyboardVerticalOffset = 0 } = props;
  const colors = useThemeColor();
  const paddingBottom = resolvePaymentSheetFooterBottomInset(useSafeAreaInsets().bottom, props.applyFooterBottomInset);
  return (
    <KeyboardAvoidingView
      enabled={props.keyboardAvoiding ?? false}
      behavior="padding"
      keyboardVerticalOffset={keyboardVerticalOffset}
      testID={props.testID}
      style={[styles.fill, props.style]}
    >
      {header ? <View>{header}</View> : null}
      <ScrollView
        ref={props.scrollRef}
        keyboardShouldPersistTaps="handled"
        // A browser counts every scroll as a drag, also the one that brings a field into view.
        keyboardDismissMode={Platform.select({ web: 'none', default: 'on-drag' })}
        showsVerticalScrollIndicator={showsVerticalScrollIndicator}
        style={[styles.fill, props.scrollStyle]}
        contentContainerStyle={[styles.body, props.contentContainerStyle]}
      >
        {props.children}
      </ScrollView>
      {footer ? (
        <View
          style={[
            styles.footer,
            { borderTopColor: colors.surfaceBorder, backgroundColor: colors.backgroundStrong, paddingBottom },
          ]}
        >
          {footer}
        </View>
      ) : null}
    </KeyboardAvoidingView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  body: { padding: 16, gap: 12 },
  footer: { borderTopWidth: StyleSheet.hairlineWidth, paddingHorizontal: 16, paddingTop: FOOTER_PADDING, gap: 12 },
});
