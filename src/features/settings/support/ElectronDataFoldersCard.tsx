import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useLocalData } from '@/components/data';
import { Button } from '@/components/kit';
import { LinkSection } from '@/components/kit/Links';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast } from '@/components/overlays/toast';
import type { ElectronDataFolder } from '@/platform/app/electron-api';
import { getElectronApi } from '@/platform/app/runtime';
import { copyText } from '@/platform/clipboard';
import { useThemeColor } from '@/theme/theme-store';

const listFolders = async () => (await getElectronApi()?.listDataFolders?.()) ?? [];

/** Only the desktop shell has folders to show. */
export function ElectronDataFoldersCard() {
  const { data: folders = [] } = useLocalData('data-folders', [], listFolders);
  const [opening, setOpening] = useState<string | null>(null);
  const [copied, setCopied] = useState<string | null>(null);
  if (folders.length === 0) return null;

  const open = async (path: string) => {
    setOpening(path);
    const answer = await getElectronApi()
      ?.openDataFolder?.(path)
      .catch(() => null);
    setOpening(null);
    if (!answer?.ok) showErrorToast('Could not open the folder. Copy its path instead.');
  };
  const copy = async (path: string) => ((await copyText(path)) ? setCopied(path) : showErrorToast('Could not copy.'));
  return (
    <LinkSection title="Data folders">
      {folders.map((folder) => (
        <FolderBlock
          key={folder.path}
          {...folder}
          busy={opening === folder.path}
          copied={copied === folder.path}
          onOpen={() => void open(folder.path)}
          onCopy={() => void copy(folder.path)}
        />
      ))}
    </LinkSection>
  );
}

interface FolderBlockProps extends ElectronDataFolder {
  busy: boolean;
  copied: boolean;
  onOpen(): void;
  onCopy(): void;
}

function FolderBlock({ label, path, detail, busy, copied, onOpen, onCopy }: FolderBlockProps) {
  const { primary } = useThemeColor();
  return (
    <View style={styles.block}>
      <Label>{label}</Label>
      <Pressable role="link" accessibilityLabel={`Open ${label}`} onPress={onOpen}>
        <Hint selectable style={{ color: primary }}>
          {path}
        </Hint>
      </Pressable>
      {detail ? <Hint>{detail}</Hint> : null}
      <View style={styles.actions}>
        <Button
          title="Open folder"
          variant="secondary"
          accessibilityLabel={`Open ${label} folder`}
          icon={<Icon name="folder-open-outline" size={18} color={primary} />}
          loading={busy}
          onPress={onOpen}
        />
        <Button
          title={copied ? 'Copied' : 'Copy path'}
          variant="ghost"
          accessibilityLabel={`Copy ${label} path`}
          icon={<Icon name={copied ? 'checkmark' : 'copy-outline'} size={18} color={primary} />}
          onPress={onCopy}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 4, padding: 12 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 4 },
});
