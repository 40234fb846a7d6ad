/*
 * Lets the person choose the theme from three small pictures of the window, each a label around an
 * invisible radio button. The main process holds the choice: `useTheme` asks for it, follows its
 * changes and sends new ones back. Until the first answer the theme is null and the choices are
 * disabled, so none looks chosen by mistake.
 */
import { useEffect, useId, useState } from 'react';
import { DEFAULT_THEME, THEME_CHOICES, THEME_LABELS, type ThemeChoice } from '../../../shared/theme.ts';
import { bridge } from '../../page-bridge.ts';

export function AppearanceTab() {
  const [theme, save] = useTheme();
  // One generated id serves twice: it ties the heading to the group, and as the radios' `name` it
  // keeps them apart from any other group on the page.
  const heading = useId();
  return (
    <div className="flex flex-col gap-3">
      <h3 id={heading} className="font-medium">
        Тема
      </h3>
      <div role="radiogroup" aria-labelledby={heading} className="grid max-w-150 grid-cols-3 gap-4">
        {THEME_CHOICES.map((choice) => (
          <label
            key={choice}
            className="group relative flex cursor-pointer flex-col gap-2 text-center text-small text-muted-foreground transition-colors hover:text-foreground has-checked:font-medium has-checked:text-foreground"
          >
            <input
              type="radio"
              name={heading}
              checked={choice === theme}
              disabled={theme === null}
              readOnly
              onClick={() => save(choice)}
              className="absolute inset-0 z-10 cursor-pointer opacity-0"
            />
            <Preview choice={choice} />
            {THEME_LABELS[choice]}
          </label>
        ))}
      </div>
      <p className="text-small text-muted-foreground">
        «Системная» следует за настройкой Windows или macOS и меняется вместе с ней.
      </p>
    </div>
  );
}

/** Null until the main process has told. */
function useTheme(): readonly [ThemeChoice | null, (choice: ThemeChoice) => void] {
  const [theme, setTheme] = useState<ThemeChoice | null>(null);
  useEffect(() => {
    const { app } = bridge();
    // Subscribed before the current theme is asked for, so a change that happens while the answer
    // is on its way isn't missed.
    const stop = app.onThemeChanged(setTheme);
    // If the theme can't be read, the default is shown; staying at null would leave the choices
    // disabled.
    app.theme().then(setTheme, () => setTheme(DEFAULT_THEME));
    return stop;
  }, []);
  const save = (choice: ThemeChoice) => {
    const { app } = bridge();
    // Shown at once, without waiting for the main process. If saving fails, the theme is asked for
    // again and replaces this guess; if that fails too, the guess stays.
    setTheme(choice);
    app
      .setTheme(choice)
      .catch(() => app.theme())
      .then(setTheme, () => {});
  };
  return [theme, save];
}

/** The window in small. */
function Preview({ choice }: { readonly choice: ThemeChoice }) {
  // «Системная» is two windows on top of each other: the light one whole and the dark one with its
  // left 50% clipped away, so the picture is split down the middle.
  return (
    <span
      aria-hidden="true"
      className="relative block aspect-16/10 overflow-hidden rounded-card border border-border outline-offset-2 group-has-checked:outline-2 group-has-checked:outline-primary group-has-focus-visible:outline-3 group-has-focus-visible:outline-primary"
    >
      <PreviewWindow theme={choice === 'dark' ? 'dark' : 'light'} />
      {choice === 'system' && <PreviewWindow theme="dark" className="[clip-path:inset(0_0_0_50%)]" />}
    </span>
  );
}

interface PreviewWindowProps {
  /**
   * There is no «system» here; `Preview` has already turned it into one window of each kind.
   */
  readonly theme: 'light' | 'dark';
  readonly className?: string;
}

function PreviewWindow({ theme, className = '' }: PreviewWindowProps) {
  // The `*:` classes on the side panel style its direct children, so the lines there give only
  // their widths.
  return (
    <span data-theme-preview={theme} className={`absolute inset-0 flex bg-background ${className}`}>
      <span className="flex w-1/3 flex-col gap-1.5 bg-sidebar p-2 *:h-1 *:rounded-full *:bg-border">
        <span className="w-3/4" />
        <span className="w-1/2" />
        <span className="w-2/3" />
      </span>
      <span className="flex flex-1 flex-col justify-end gap-1.5 p-2">
        <span className="h-1 w-4/5 rounded-full bg-border" />
        <span className="h-1 w-3/5 rounded-full bg-border" />
        <span className="mt-1 flex h-4 items-center justify-end rounded-[0.25rem] bg-border px-1">
          <span className="size-2 rounded-[0.125rem] bg-primary" />
        </span>
      </span>
    </span>
  );
}
