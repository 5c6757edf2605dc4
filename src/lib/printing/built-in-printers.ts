import type { TerminalIdentity } from '@/platform/printers/terminal';
import type { DevicePrinterCapability } from './printer';

type Profile = Omit<DevicePrinterCapability, 'paperSize'> & { models: string[] };

/** The driver key is also what the brand or the manufacturer contains. */
const PROFILES: readonly Profile[] = [
  {
    driverKey: 'sunmi',
    displayName: 'Sunmi Built-In Printer',
    vendor: 'Sunmi',
    cashDrawerSupport: true,
    detectionConfidence: 'high',
    notes: 'Sunmi V-series handhelds expose thermal printers via the Sunmi Printer SDK.',
    models: ['v2', 'p2', 't2'],
  },
  {
    driverKey: 'pax',
    displayName: 'PAX Integrated Printer',
    vendor: 'PAX',
    cashDrawerSupport: false,
    detectionConfidence: 'medium',
    notes: 'PAX A-series devices expose printers via the PAX Printer AIDL service.',
    models: ['a77', 'a80', 'a920', 'a910'],
  },
  {
    driverKey: 'newland',
    displayName: 'Newland Built-In Printer',
    vendor: 'Newland',
    cashDrawerSupport: false,
    detectionConfidence: 'medium',
    notes: 'Newland N-series scanners/printers rely on the Newland SDK with proprietary intents.',
    models: ['n9'],
  },
  {
    driverKey: 'wiseasy',
    displayName: 'Wiseasy Integrated Printer',
    vendor: 'Wiseasy',
    cashDrawerSupport: false,
    detectionConfidence: 'medium',
    notes: 'Wiseasy POS handhelds provide printer access through the Wiseasy device manager SDK.',
    models: ['p3', 'p5'],
  },
];

const capabilityOf = ({ models: _, ...facts }: Profile): DevicePrinterCapability => ({ ...facts, paperSize: '58mm' });

export const getKnownDevicePrinterProfiles = () => PROFILES.map(capabilityOf);

/** Maker and model must both fit: the same makers sell terminals without a printer. */
export function detectDevicePrinterCapability(device: TerminalIdentity): DevicePrinterCapability | null {
  const has = (text: string | null | undefined, part: string) => Boolean(text?.toLowerCase().includes(part));
  for (const profile of PROFILES) {
    const makerHits = [device.brand, device.manufacturer].filter((text) => has(text, profile.driverKey)).length;
    if (!makerHits || !profile.models.some((part) => has(device.modelName, part) || has(device.modelId, part)))
      continue;
    return {
      ...capabilityOf(profile),
      detectionConfidence: makerHits === 2 ? 'high' : 'medium',
      model: device.modelName || device.modelId || undefined,
    };
  }
  return null;
}
