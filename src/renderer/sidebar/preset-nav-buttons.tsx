import { useOpenCover } from '../cover/cover-store.ts';
import { PresetIcon } from '../presets/icons/preset-icon.tsx';
import { usePresets } from '../presets/preset-list.ts';
import { ColumnButton } from './column-buttons.tsx';

/** A workplace of its own for each preset, in the order that its administrators chose. */
export function PresetNavButtons({ onOpen }: { readonly onOpen: (presetId: string) => void }) {
  const presets = usePresets();
  const cover = useOpenCover();
  if (presets.length === 0) return null;
  return (
    <div className="mt-2 px-2">
      {presets.map(({ id, document: { icon, title } }) => (
        // The column may be too narrow for the whole name.
        <div key={id} title={title}>
          <ColumnButton
            data-nav-preset={id}
            icon={<PresetIcon name={icon} />}
            title={title}
            shown={cover?.screen === 'preset' && cover.presetId === id}
            onPress={() => onOpen(id)}
          />
        </div>
      ))}
    </div>
  );
}
