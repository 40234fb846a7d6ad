import { boxOf } from './box-of.ts';
import { clamp } from './easing.ts';

const GAP = 16;
const MARGIN = 8;
const CONTROLS = 'a[href], button, input, select, textarea, [role="button"]';
/** In the order of preference. */
const SIDES = ['right', 'top', 'bottom', 'left'] as const;
type Side = (typeof SIDES)[number];

interface Corner {
  readonly x: number;
  readonly y: number;
}

/** What a person is told beside the button that only they may press. */
export class ConfirmBubble {
  readonly node = document.createElement('div');
  private readonly element: Element;
  private readonly layer: HTMLElement;
  private side: Side | null = null;
  /** What it should not cover, as seen from the element: a page that scrolls moves both. */
  private readonly others: readonly DOMRect[];

  constructor(layer: HTMLElement, element: Element, message: string) {
    this.element = element;
    this.layer = layer;
    this.node.className = 'spirit-confirm';
    const text = document.createElement('span');
    text.className = 'msg';
    text.textContent = message;
    this.node.append(text);
    const { x, y } = boxOf(element);
    this.others = [...document.querySelectorAll(CONTROLS)]
      .filter((control) => control !== element && !layer.contains(control))
      .map((control) => control.getBoundingClientRect())
      .filter(({ width, height }) => width > 0 && height > 0)
      .map((box) => new DOMRect(box.x - x, box.y - y, box.width, box.height));
    layer.append(this.node);
    this.place();
  }

  addButton(label: string, press: () => void): void {
    const button = document.createElement('button');
    button.type = 'button';
    button.textContent = label;
    button.addEventListener('click', press);
    this.node.append(button);
    this.place();
  }

  /** Where it covers the least; it keeps its side while that stays free. */
  place(): void {
    const { node } = this;
    const box = boxOf(this.element);
    const width = node.offsetWidth;
    const height = node.offsetHeight;
    const middle = box.y + (box.height - height) / 2;
    const across = clamp(box.x + (box.width - width) / 2, MARGIN, this.layer.clientWidth - width - MARGIN);
    const corners: Record<Side, Corner> = {
      right: { x: box.right + GAP, y: middle },
      top: { x: across, y: box.y - GAP - height },
      bottom: { x: across, y: box.bottom + GAP },
      left: { x: box.x - GAP - width, y: middle },
    };
    const costOf = (side: Side) => this.cost(new DOMRect(corners[side].x, corners[side].y, width, height), box);
    if (!this.side || costOf(this.side) > 0)
      this.side = SIDES.map((side) => ({ side, cost: costOf(side) })).reduce((best, next) =>
        next.cost < best.cost ? next : best,
      ).side;
    const { x, y } = corners[this.side];
    node.dataset.side = this.side;
    node.style.setProperty('--ax', `${clamp(box.x + box.width / 2 - x, 16, width - 16)}px`);
    node.style.left = `${x}px`;
    node.style.top = `${y}px`;
  }

  private cost(place: DOMRect, { x, y }: Corner): number {
    const { clientWidth, clientHeight } = this.layer;
    const leaves =
      place.x < MARGIN ||
      place.y < MARGIN ||
      place.right > clientWidth - MARGIN ||
      place.bottom > clientHeight - MARGIN;
    let cost = leaves ? 1000 : 0;
    for (const other of this.others) {
      const width = Math.min(place.right, other.right + x) - Math.max(place.x, other.x + x);
      const height = Math.min(place.bottom, other.bottom + y) - Math.max(place.y, other.y + y);
      if (width > 0 && height > 0) cost += 1 + (width * height) / 10_000;
    }
    return cost;
  }

  /** For looking at it from outside. */
  report(): { text: string; undo: { x: number; y: number; label: string } } {
    const button = this.node.querySelector('button');
    const box = button?.getBoundingClientRect() ?? new DOMRect();
    return {
      text: this.node.querySelector('.msg')?.textContent ?? '',
      undo: {
        x: Math.round(box.x + box.width / 2),
        y: Math.round(box.y + box.height / 2),
        label: button?.textContent ?? '',
      },
    };
  }
}
