/*
 * Says where a chat is when this device has no copy of it, and puts that into Russian words.
 * `rowBadge` picks the kind from a row and `badgeLabel` turns the kind into text.
 */
import type { ThreadOriginDevice } from '../../../contract/threads.ts';
import type { SidebarRow } from './sidebar-row.ts';

export type RowBadge =
  { readonly kind: 'device'; readonly label: string } | { readonly kind: 'read-only' } | { readonly kind: 'unsynced' };

const BY_PLATFORM: Readonly<Record<ThreadOriginDevice['platform'], string>> = {
  darwin: 'Mac',
  win32: 'Компьютер Windows',
  linux: 'Компьютер Linux',
};

/** The device that a chat began on. */
export function deviceLabel(device: ThreadOriginDevice | null | undefined): string {
  // Only a null or undefined name gives way to the platform's word; an empty name would be shown
  // as it is.
  return device ? (device.name ?? BY_PLATFORM[device.platform]) : 'Другое устройство';
}

/** Where a chat lives that isn't on this device. */
export function rowBadge({ local, server }: SidebarRow, ownDevice: string | null): RowBadge | null {
  // Until this device's id is known, a chat of its own can't be told from another's, so neither
  // gets a badge.
  if (local || !server || ownDevice === null) return null;
  if (server.origin_device_id !== null && server.origin_device_id === ownDevice) return { kind: 'read-only' };
  return { kind: 'device', label: deviceLabel(server.origin_device) };
}

export function badgeLabel(badge: RowBadge): string {
  if (badge.kind === 'device') return badge.label;
  return badge.kind === 'read-only' ? 'Только чтение — с этого компьютера' : 'Ждёт синхронизации с сервером';
}
