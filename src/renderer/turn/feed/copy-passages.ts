/*
 * Takes over copying when the selection touches message texts, and puts both plain text and
 * cleaned HTML on the clipboard. The selection is cut down to each text it meets, each piece
 * becomes HTML by its kind, and the pieces are joined.
 */
import { useEffect } from 'react';
import { escapeHtml } from '../../../shared/escape-html.ts';
import { partHtml } from '../../answer/answer-html.ts';

/** What is marked in messages is copied as documents and letters take it: without the program's colours and buttons. */
export function useCopyPassages(): void {
  useEffect(() => {
    document.addEventListener('copy', copyPassages);
    return () => document.removeEventListener('copy', copyPassages);
  }, []);
}

function copyPassages(event: ClipboardEvent): void {
  const selection = getSelection();
  const isInField = event.target instanceof Element && event.target.closest('input, textarea') !== null;
  // In these cases the browser's own copying goes on untouched, as it does below when no text
  // gives a piece.
  if (event.defaultPrevented || isInField || !selection || selection.isCollapsed) return;
  const marked = selection.getRangeAt(0);
  const texts = [...document.querySelectorAll('[data-find-text]')].filter((text) => marked.intersectsNode(text));
  const parts = texts.map((text) => htmlWithin(text, marked)).filter(Boolean);
  if (parts.length === 0) return;
  const html = parts.length === 1 ? parts[0]! : parts.map((part) => `<div>${part}</div>`).join('');
  // Without this the browser would overwrite the data set here with its own copy.
  event.preventDefault();
  event.clipboardData?.setData('text/plain', selection.toString());
  event.clipboardData?.setData('text/html', html);
}

function htmlWithin(text: Element, marked: Range): string {
  const part = partWithin(text, marked);
  if (part.collapsed) return '';
  // Escaping comes before the line breaks are put in, or the br tags would be escaped too.
  return text.matches('.answer') ? partHtml(part) : escapeHtml(part.toString()).replaceAll('\n', '<br>');
}

function partWithin(text: Element, marked: Range): Range {
  const part = document.createRange();
  part.selectNodeContents(text);
  // comparePoint gives 0 for a point inside the range. An end of the selection outside this text
  // leaves the text's own edge, so a message in the middle is taken whole.
  const isWithin = (place: Node, offset: number) => part.comparePoint(place, offset) === 0;
  const [begins, ends] = [
    isWithin(marked.startContainer, marked.startOffset),
    isWithin(marked.endContainer, marked.endOffset),
  ];
  if (begins) part.setStart(marked.startContainer, marked.startOffset);
  if (ends) part.setEnd(marked.endContainer, marked.endOffset);
  // Three presses mark a paragraph to the beginning of the next.
  while (part.endOffset === 0 && part.endContainer !== text) part.setEndBefore(part.endContainer);
  // The mirror case: a start at offset 5 of a five-letter node takes nothing from it and moves
  // past it, climbing no higher than the text itself.
  while (part.startOffset === lengthOf(part.startContainer) && part.startContainer !== text) {
    part.setStartAfter(part.startContainer);
  }
  return part;
}

/**
 * Range offsets count characters in a text node and children in an element.
 */
const lengthOf = (node: Node) => (node instanceof Text ? node.length : node.childNodes.length);
