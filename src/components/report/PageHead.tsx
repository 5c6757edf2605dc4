import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useWholeWords } from '@/components/base/use-whole-words';
import { BackButton } from '@/components/navigation/BackButton';
import { TOUCH_TARGET } from '@/theme/interaction';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { PageHeaderActions } from './PageHeaderActions';
import type { PageHeaderAction, PageHeaderExportMenu } from './page-header-actions';

export interface PageHeadProps {
  title?: string;
  /** Whose, what or how many. */
  subtitle?: string;
  /** Takes the place of title and subtitle. */
  titleContent?: ReactNode;
  onBack?: () => void;
  /** Spoken for the arrow. */
  backLabel?: string;
  actions?: readonly PageHeaderAction[];
  exportMenu?: PageHeaderExportMenu;
  headerActionsEnd?: ReactNode;
  /** Less air, for screens whose list needs the room. */
  compactChrome?: boolean;
}

/** The head of every page. `ReportScreenLayout` draws it; a screen with a frame of its own draws it itself. */
export function PageHead({ title, subtitle, titleContent, onBack, backLabel, ...props }: PageHeadProps) {
  const colors = useThemeColor();
  const hasRoom = useMinWidth(KIT_WIDE_BREAKPOINT) && !props.compactChrome && !titleContent;
  const line = hasRoom && styles.line;
  return (
    <View style={[styles.row, hasRoom && styles.fromTop]}>
      {onBack ? (
        <View style={line}>
          <BackButton label={backLabel} onPress={onBack} />
        </View>
      ) : null}
      {titleContent ?? (
        <View style={[styles.titles, !hasRoom && styles.close]}>
          <View style={line}>
            <Title
              title={title}
              fontSize={hasRoom ? FONT_SIZE.xl : props.compactChrome ? FONT_SIZE.lg : PHONE_TITLE_SIZE}
            />
          </View>
          {subtitle ? (
            <Text numberOfLines={5} style={[hasRoom ? styles.under : styles.subtitle, { color: colors.neutral }]}>
              {subtitle}
            </Text>
          ) : null}
        </View>
      )}
      <PageHeaderActions actions={props.actions} exportMenu={props.exportMenu} end={props.headerActionsEnd} />
    </View>
  );
}

function Title({ title = '', ...size }: { title?: string; fontSize: number }) {
  const { neutralStrong: color } = useThemeColor();
  const { fontSize, probe } = useWholeWords(title, { ...size, fontWeight: '700' });
  return (
    <View>
      {probe}
      <Text role="heading" aria-level={1} numberOfLines={2} style={[styles.title, { color, fontSize }]}>
        {title}
      </Text>
    </View>
  );
}

const PHONE_TITLE_SIZE = 24;
/** What the buttons beside a title are higher than its text. */
const OVER_TITLE = 5;

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET },
  // Title, arrow and buttons share the first line, whether a grey one follows or not.
  fromTop: { alignItems: 'flex-start', marginTop: -OVER_TITLE },
  line: { minHeight: TOUCH_TARGET, justifyContent: 'center' },
  titles: { flex: 1, minWidth: 0 },
  close: { gap: 2 },
  title: { fontWeight: '700' },
  subtitle: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  under: { fontSize: FONT_SIZE.md, fontWeight: '400', marginTop: -OVER_TITLE },
});
