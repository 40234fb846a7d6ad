import type { UpdateOffer } from './read-update-feed.ts';

/** The file with which a person updates by hand; null unless it comes by https. */
export function downloadLink(offer: UpdateOffer, platform: NodeJS.Platform, architecture: string): string | null {
  const link = new URL(fileToDownload(offer, platform, architecture), offer.base);
  return link.protocol === 'https:' ? link.href : null;
}

function fileToDownload({ version, installer }: UpdateOffer, platform: NodeJS.Platform, architecture: string): string {
  // The feed lists what installs itself there; the other systems' packages lie beside it.
  if (platform === 'win32') return installer;
  const name = `Orvanta-${encodeURIComponent(version)}`;
  return platform === 'darwin' ? `${name}-${architecture}.dmg` : `${name}-x86_64.AppImage`;
}
