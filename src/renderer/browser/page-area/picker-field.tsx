import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import type { ViewBox, WebControl } from '../../../platform/messages/web-view.ts';
import { listPlace } from './list-place.ts';
import './picker-field.css';

export type PickerControl = Exclude<WebControl, { type: 'suggestions' }>;

/** Chromium tells of no picker that closes. */
const LOOK_MS = 60;

interface PickerFieldProps {
  readonly control: PickerControl;
  /** On the screen: where the page is seen. */
  readonly area: DOMRect;
  /** Null when the person left it as it was. */
  readonly onDone: (value: string | null) => void;
}

/** An unseen field over the page's own, which opens its list or picker. */
export function PickerField({ control, area, onDone }: PickerFieldProps) {
  const field = useRef<HTMLSelectElement & HTMLInputElement>(null);
  const done = useEffectEvent(() => {
    const value = field.current?.value ?? control.value;
    onDone(value === control.value ? null : value);
  });
  useEffect(() => {
    const element = field.current;
    if (!element) return;
    element.focus({ preventScroll: true });
    try {
      element.showPicker();
    } catch {
      // The page has asked for it long after the person's last press.
      done();
      return;
    }
    // A list stays when something else takes the keyboard, and then no key would close it.
    const isOpen = () => element.matches(':open') && element.contains(document.activeElement);
    const looking = setInterval(() => {
      if (isOpen()) return;
      clearInterval(looking);
      done();
    }, LOOK_MS);
    const passOn = (press: KeyboardEvent) => {
      if (isOpen()) return;
      press.preventDefault();
      press.stopPropagation();
      done();
      // The page has the keyboard again, and the key is meant for it.
      document.activeElement?.dispatchEvent(new KeyboardEvent(press.type, press));
    };
    element.addEventListener('keydown', passOn);
    return () => {
      clearInterval(looking);
      element.removeEventListener('keydown', passOn);
    };
  }, []);

  const { x, y, width, height } = control.box;
  const place = {
    ref: field,
    'aria-label': 'Поле страницы',
    defaultValue: control.value,
    style: { left: x, top: y, width, height },
    className: 'pointer-events-none absolute bg-card text-small text-foreground opacity-0',
  };
  if (control.type !== 'list') {
    const { type, min, max, step } = control;
    return <input type={type} {...{ min, max, step }} {...place} />;
  }
  return (
    <select
      {...place}
      style={{ ...place.style, ...placeOfList(control.box, area) }}
      className={`page-list ${place.className}`}
      onChange={done}
    >
      {groupsOf(control.options).map(([group, options], index) => {
        const entries = options.map(({ value, label, disabled }) => (
          <option key={value} value={value} disabled={disabled} dir="auto">
            {label}
          </option>
        ));
        return group === null ? (
          entries
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: two groups may have one name
          <optgroup key={index} label={group}>
            {entries}
          </optgroup>
        );
      })}
    </select>
  );
}

/** For picker-field.css. The list lies above everything, and knows no place but the window. */
function placeOfList(field: ViewBox, area: DOMRect) {
  const { left, top, bottom, maxWidth, maxHeight } = listPlace(field, area);
  return {
    '--list-left': `${area.left + left}px`,
    '--list-top': top === undefined ? 'auto' : `${area.top + top}px`,
    '--list-bottom': bottom === undefined ? 'auto' : `${innerHeight - area.bottom + bottom}px`,
    '--list-min-width': `${field.width}px`,
    '--list-max-width': `${maxWidth}px`,
    '--list-max-height': `${maxHeight}px`,
  } as CSSProperties;
}

type Options = Extract<WebControl, { type: 'list' }>['options'];

function groupsOf(options: Options): [string | null, Options[number][]][] {
  const groups: [string | null, Options[number][]][] = [];
  for (const option of options) {
    const last = groups.at(-1);
    if (last && last[0] === option.group) last[1].push(option);
    else groups.push([option.group, [option]]);
  }
  return groups;
}
