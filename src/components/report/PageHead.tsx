import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { useWholeWords } from '@/components/base/use-whole-words';
import { BackButton } from '@/components/navigation/BackButton';
import { TOUCH_TARGET } from '@/theme/interaction';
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
  return (
    <View style={styles.row}>
      {onBack ? <BackButton label={backLabel} onPress={onBack} /> : null}
      {titleContent ?? (
        <View style={styles.titles}>
          <Title title={title} fontSize={props.compactChrome ? FONT_SIZE.lg : TITLE_SIZE} />
          {subtitle ? (
            <Text numberOfLines={3} style={[styles.subtitle, { color: colors.neutral }]}>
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

const TITLE_SIZE = 24;

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET },
  titles: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontWeight: '700' },
  subtitle: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});
