/*
 * Shows a small label for a pressed key in the spirit's layer beside the cursor, and takes it away
 * again. Constructing one does it all: the node is styled, appended, faded in and placed, and a
 * timer is set to remove it after SHOWN_MS. The position is read from the spirit at each call of
 * place, so calling that again moves the label along. Fading or removing it early also stops the
 * timer.
 */
import { clamp } from '../spirit/easing.ts';
import type { Spirit } from '../spirit/spirit.ts';
import { hexColor, seeThrough } from '../spirit/spirit-styles.ts';

const MARGIN = 8;
const SHOWN_MS = 4000;
const FADE_MS = 150;

/** Tells the person beside the cursor which key is pressed. */
export class KeyBadge {
  private readonly spirit: Spirit;
  private readonly node = document.createElement('div');
  private readonly timer: number;

  constructor(spirit: Spirit, label: string) {
    this.spirit = spirit;
    const { color } = spirit.P;
    this.node.textContent = `⌨ ${label}`;
    Object.assign(this.node.style, {
      position: 'absolute',
      padding: '3px 8px',
      whiteSpace: 'nowrap',
      borderRadius: '7px',
      background: '#2B2724',
      color: '#fff',
      border: `1.5px solid ${hexColor(color)}`,
      font: '600 13px/1.3 ui-monospace, SFMono-Regular, Consolas, "Segoe UI", monospace',
      boxShadow: `0 0 10px ${seeThrough(color, 0.35)}`,
    });
    spirit.layer.append(this.node);
    this.node.animate([{ opacity: 0 }, { opacity: 1 }], 120);
    this.place();
    this.timer = window.setTimeout(() => this.remove(), SHOWN_MS);
  }

  /** Above the cursor on the right, or where there is room. */
  place(): void {
    const { tgt, Rt, W, H } = this.spirit;
    // Both are 0 until the node is in the layer, so the constructor appends it before placing it.
    const { offsetWidth, offsetHeight } = this.node;
    // With Rt at 20 this is 0.7 * 20 + 6 = 20 pixels; below 6, Rt counts as 6, which gives 10.2.
    const away = 0.7 * Math.max(Rt, 6) + 6;
    const right = tgt[0] + away;
    const above = tgt[1] - away - offsetHeight;
    const x = right + offsetWidth > W - MARGIN ? tgt[0] - away - offsetWidth : right;
    const y = above < MARGIN ? tgt[1] + away : above;
    this.node.style.left = `${clamp(x, MARGIN, W - offsetWidth - MARGIN)}px`;
    this.node.style.top = `${clamp(y, MARGIN, H - offsetHeight - MARGIN)}px`;
  }

  fadeAway(): void {
    clearTimeout(this.timer);
    // The forwards fill holds the node invisible until onfinish takes it out; without it the label
    // could flash up again.
    this.node.animate([{ opacity: 1 }, { opacity: 0 }], { duration: FADE_MS, fill: 'forwards' }).onfinish = () =>
      this.node.remove();
  }

  remove(): void {
    clearTimeout(this.timer);
    this.node.remove();
  }
}
