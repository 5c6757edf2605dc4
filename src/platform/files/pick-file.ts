import { getDocumentAsync } from 'expo-document-picker';

/** Null when the person picks none. Any type is offered: systems disagree on what type a CSV file has. */
export async function pickFile(): Promise<{ name: string; bytes: Uint8Array } | null> {
  const asset = (await getDocumentAsync({ base64: false })).assets?.[0];
  if (!asset) return null;
  const content = asset.file ?? (await fetch(asset.uri));
  return { name: asset.name, bytes: new Uint8Array(await content.arrayBuffer()) };
}
