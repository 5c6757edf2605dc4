/*
 * Shows one outlet with the catalogs it can sell from as a radio list, above a foot with the save
 * button. The choice isn't kept here: a press hands the id to `onCatalogId`, and the caller gives
 * back the new `catalogId` and, while there is something to save, an `onSave`. That one optional
 * callback both enables the button and brings up the sentence on what will change.
 */
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { CrmStatStrip } from '@/components/crm';
import { FootRow } from '@/components/kit/FootRow';
import { IconButton } from '@/components/kit/IconButton';
import { Initials } from '@/components/kit/Initials';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { MerchantGradientButton } from '@/components/organisation/chrome/MerchantGradientButton';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface CatalogAssignmentPaneProps {
  outletName: string;
  isDark: boolean;
  loading: boolean;
  saving: boolean;
  catalogs: readonly { id: string; name: string; is_default: boolean }[];
  /** Empty for none. */
  catalogId: string;
  /**
   * Without it, a spacer of touch-target width stands where the close button would be, so the
   * title stays centred.
   */
  onDismiss?: () => void;
  onCatalogId: (id: string) => void;
  /** Missing while nothing differs. */
  onSave?: () => void;
}

/**
 * The box and the initials inside it both take this size, so they stay in step.
 */
const AVATAR = 56;

/** Gives an outlet the one catalog that it sells from. */
export function CatalogAssignmentPane(props: CatalogAssignmentPaneProps) {
  const { outletName, isDark, loading, saving, catalogs, catalogId, onDismiss, onCatalogId, onSave } = props;
  const colors = useThemeColor();
  // Undefined for an empty id, and also for an id that isn't in `catalogs`. The foot then leaves
  // out its sentence, as it has no name to put in it.
  const chosen = catalogs.find(({ id }) => id === catalogId);
  const avatar = getThemeAvatarPalette(outletName, isDark);
  // While `loading`, the spinner takes the place of the list and of the foot, so nothing can be
  // picked or saved before the catalogs are there. `saving` leaves them in view instead and
  // disables the rows, so the choice can't move while it is on its way.
  return (
    <View style={[styles.pane, { backgroundColor: colors.surface }]}>
      <View style={[styles.head, { borderColor: colors.surfaceBorder }]}>
        {onDismiss ? <IconButton icon="close" label="Close" onPress={onDismiss} /> : <View style={styles.end} />}
        <Text role="heading" aria-level={2} style={[styles.title, { color: colors.neutralStrong }]}>
          Outlet catalog
        </Text>
        <View style={styles.end} />
      </View>
      {loading ? (
        <ActivityIndicator color={colors.primary} accessibilityLabel="Loading" style={styles.body} />
      ) : (
        <>
          <ScrollView
            keyboardShouldPersistTaps="handled"
            tabIndex={0}
            style={styles.scroll}
            contentContainerStyle={styles.body}
          >
            <View style={styles.outlet}>
              <View style={[styles.avatar, { backgroundColor: avatar.background }]}>
                <Initials name={outletName} color={avatar.foreground} within={AVATAR} fontSize={FONT_SIZE.lg} />
              </View>
              <View style={styles.words}>
                <Text style={[styles.name, { color: colors.neutralStrong }]}>{outletName}</Text>
                <Hint>Assign the product catalog for this outlet</Hint>
              </View>
            </View>
            <CrmStatStrip items={[{ key: 'catalog', label: 'Catalog', value: catalogId ? 'Set' : 'None' }]} />
            <SectionHeading>Catalog (pick one)</SectionHeading>
            {catalogs.length === 0 ? <Hint>No catalogs yet — create one under Catalogs.</Hint> : null}
            <RadioRows label="Catalog">
              {catalogs.map(({ id, name, is_default }) => (
                <RadioRow
                  key={id}
                  label={is_default ? `${name} (Main)` : name}
                  checked={id === catalogId}
                  disabled={saving}
                  onPress={() => onCatalogId(id)}
                />
              ))}
            </RadioRows>
          </ScrollView>
          <View style={[styles.foot, { borderColor: colors.surfaceBorder }]}>
            <FootRow words={onSave && chosen ? <Hint>{`${outletName} will sell from ${chosen.name}.`}</Hint> : null}>
              <MerchantGradientButton
                label="Save catalog"
                loading={saving}
                disabled={!onSave}
                onPress={() => onSave?.()}
              />
            </FootRow>
          </View>
        </>
      )}
    </View>
  );
}

/**
 * `body` pads both the spinner and the scrolled content, so a change to it moves both. `minWidth:
 * 0` lets the words shrink beside the avatar, so a long outlet name wraps instead of pushing past
 * the edge.
 */
const styles = StyleSheet.create({
  pane: { flex: 1 },
  head: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 8, borderBottomWidth: 1 },
  end: { width: TOUCH_TARGET, minHeight: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  title: { flex: 1, textAlign: 'center', fontSize: FONT_SIZE.md, fontWeight: '700' },
  scroll: { flex: 1 },
  body: { gap: 16, padding: 16 },
  outlet: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  avatar: { width: AVATAR, height: AVATAR, alignItems: 'center', justifyContent: 'center', borderRadius: 16 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  name: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  foot: { padding: 16, borderTopWidth: 1 },
});
