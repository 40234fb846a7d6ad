import { useEffect } from 'react';
import { chatCovered, modalOpen } from '../../shortcuts/use-shortcut.ts';

/** Selecting all, by key or menu, means the conversation: the buttons and lists around it are nothing to copy. */
export function useSelectConversation(): void {
  useEffect(() => {
    document.addEventListener('selectstart', selectConversation);
    return () => document.removeEventListener('selectstart', selectConversation);
  }, []);
}

function selectConversation(event: Event): void {
  // A field has its own text selected, and the mouse begins at some element within the page.
  if (event.target !== document.body) return;
  event.preventDefault();
  const feed = document.querySelector('[data-feed]');
  if (feed && !modalOpen() && !chatCovered()) getSelection()?.selectAllChildren(feed);
}
