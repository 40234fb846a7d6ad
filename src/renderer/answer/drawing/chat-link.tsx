import type { ComponentProps } from 'react';
import { bridge } from '../../bridge.ts';

/** A link that leaves the chat: it opens in the system's own programs. */
export function ChatLink({ href, ...attributes }: ComponentProps<'a'> & { readonly href: string }) {
  return (
    <a
      href={href}
      onClick={(click) => {
        click.preventDefault();
        bridge()
          .browser.openLinkOutside(href)
          .catch(() => {});
      }}
      {...attributes}
    />
  );
}
