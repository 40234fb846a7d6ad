import { refusal } from '../../shared/result.ts';

export interface AboutInfo {
  readonly appVersion: string;
  readonly engineVersion: string;
  readonly serverOrigin: string;
}

export function buildAboutInfo({ appVersion, ...others }: AboutInfo): AboutInfo {
  return { appVersion: appVersion.trim() === '' ? 'неизвестно' : appVersion, ...others };
}

/** Stands in for the last seen release when asking for it fails. */
export const SEEN_UNKNOWN = refusal('');
