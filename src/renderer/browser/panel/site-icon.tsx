/*
 * Shows a site's picture, or a globe of about the same size when icon is null.
 */
import Globe from 'lucide-react/icons/globe';

/** `icon` is a picture's address. */
export function SiteIcon({ icon }: { readonly icon: string | null }) {
  if (icon === null) return <Globe aria-hidden="true" size={16} className="text-muted-foreground" />;
  return <img src={icon} alt="" draggable={false} className="size-4 rounded-[0.2rem] object-contain" />;
}
