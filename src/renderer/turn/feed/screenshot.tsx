/*
 * Shows a screen picture as a button that switches between a low preview and the full width; the
 * choice is local state, so it starts small at each mount.
 */
import { useState } from 'react';

export function Screenshot({ image }: { image: string }) {
  const [large, setLarge] = useState(false);
  return (
    <button
      type="button"
      aria-label={large ? 'Уменьшить снимок экрана' : 'Снимок экрана во весь размер'}
      aria-pressed={large}
      onClick={() => setLarge(!large)}
      className={`w-fit overflow-hidden rounded-control border border-border ${large ? 'cursor-zoom-out' : 'cursor-zoom-in'}`}
    >
      <img src={image} alt="Снимок экрана" className={large ? 'w-full' : 'max-h-32'} />
    </button>
  );
}
