import CircleDashed from 'lucide-react/icons/circle-dashed';
import { createLater, useLater } from '../../state/later.ts';

/** All of them weigh more than the rest of the page. */
export const presetIcons = createLater(() => import('./all-icons.ts'));

interface PresetIconProps {
  readonly name: string;
  readonly className?: string;
}

/** The icon of a preset or of a group of its prompts; its place is there before it is drawn. */
export function PresetIcon({ name, className = 'size-4' }: PresetIconProps) {
  const icons = useLater(presetIcons);
  const Icon = icons === null ? null : (icons.presetIconOf(name) ?? CircleDashed);
  return (
    <span aria-hidden="true" className={`inline-block shrink-0 ${className}`}>
      {Icon && <Icon className="size-full" />}
    </span>
  );
}
