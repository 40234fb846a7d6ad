import Lock from 'lucide-react/icons/lock';
import Search from 'lucide-react/icons/search';
import ShieldAlert from 'lucide-react/icons/shield-alert';
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { MAX_TYPED_LENGTH } from '../../../shared/browser-thread.ts';
import { mergeClasses } from '../../kit/merge-classes.ts';
import { addressView, type Connection } from './address-view.ts';

export interface AddressBarProps {
  readonly input: RefObject<HTMLInputElement | null>;
  /** What the person is writing there. */
  readonly value: string;
  /** The address of the page, or of the one that is on its way. */
  readonly shown: string;
  /** Null while there is none. */
  readonly connection: Connection | null;
  readonly onChange: (text: string) => void;
  readonly onSubmit: () => void;
  readonly onRevert: () => void;
}

export function AddressBar({ input, value, shown, connection, onChange, onSubmit, onRevert }: AddressBarProps) {
  const [focused, setFocused] = useState(false);
  const typed = useRef(value);
  useLayoutEffect(() => {
    // An address that comes by itself gives way to what is typed next, as it does to whoever comes to the field.
    if (value !== typed.current && document.activeElement === input.current) input.current?.select();
    typed.current = value;
  }, [input, value]);
  const atRest = !focused && value === shown && shown !== '';
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing || value === shown) return;
    event.preventDefault();
    onRevert();
  };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
      className="flex h-8 min-w-0 flex-1 items-center gap-2 rounded-control border border-transparent bg-muted pr-2.5 pl-2.5 text-small transition-colors hover:border-border focus-within:border-muted-foreground focus-within:bg-card hover:focus-within:border-muted-foreground"
    >
      <SecurityMark connection={connection} />
      <div className="relative min-w-0 flex-1">
        <input
          ref={input}
          aria-label="Адрес сайта"
          placeholder="Адрес или запрос в Яндекс"
          spellCheck={false}
          autoComplete="off"
          // One sign more is refused: an address cut short leads elsewhere.
          maxLength={MAX_TYPED_LENGTH + 1}
          value={value}
          // `onChange` would miss an address that is written over itself, and the page's next one would take its place.
          onInput={({ currentTarget }) => {
            typed.current = currentTarget.value;
            onChange(currentTarget.value);
          }}
          onFocus={({ target }) => {
            setFocused(true);
            target.select();
          }}
          onBlur={() => {
            setFocused(false);
            if (value === shown) onRevert();
          }}
          onKeyDown={onKeyDown}
          className={mergeClasses(
            'block w-full bg-transparent text-ellipsis outline-none placeholder:text-placeholder',
            atRest && 'text-transparent',
          )}
        />
        {atRest && <RestingAddress address={shown} />}
      </div>
    </form>
  );
}

/** Over the field, whose own text can have one colour only. */
function RestingAddress({ address }: { readonly address: string }) {
  const { host, rest } = addressView(address);
  return (
    <span aria-hidden="true" className="pointer-events-none absolute inset-0 flex">
      {/* Whose site it is stands at the end of its name: one that is too long loses its beginning. */}
      <span className="max-w-full shrink-0 truncate" dir="rtl">
        <bdi dir="ltr">{host}</bdi>
      </span>
      <span className="min-w-0 truncate text-muted-foreground">{rest}</span>
    </span>
  );
}

function SecurityMark({ connection }: Pick<AddressBarProps, 'connection'>) {
  if (connection === 'untrusted') {
    const label = 'Сертификат сайта не проверен';
    return <ShieldAlert role="img" aria-label={label} size={15} className="shrink-0 text-attention" />;
  }
  if (connection === 'insecure')
    return <span className="shrink-0 text-caption text-muted-foreground">Не защищено</span>;
  if (connection === 'secure') {
    const label = 'Защищённое соединение';
    return <Lock role="img" aria-label={label} size={14} className="shrink-0 text-muted-foreground" />;
  }
  return <Search aria-hidden="true" size={14} className="shrink-0 text-muted-foreground" />;
}
