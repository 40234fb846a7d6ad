import { boxOf } from './box-of.ts';
import { clamp } from './easing.ts';

const GAP = 16;
const MARGIN = 8;
/** From the end of the plaque to its pointer, where that isn't in the middle. */
const POINTER = 24;
const CONTROLS = 'a[href], button, input, select, textarea, [role="button"]';
/** What it costs to cover something, or to stand away from the button. */
const COST = { leaves: 1000, button: 500, filled: 100, apart: 50, control: 1 };

/** Of the button. "apart": in a corner of the page. */
type Side = 'right' | 'top' | 'bottom' | 'left' | 'apart';

interface Place {
  readonly side: Side;
  readonly x: number;
  readonly y: number;
}

interface Covered {
  readonly box: DOMRect;
  readonly cost: number;
}

/** What a person is told beside the button that only they may press. */
export class ConfirmBubble {
  readonly node = document.createElement('div');
  private readonly text = document.createElement('span');
  private element: Element;
  private readonly layer: HTMLElement;
  /** What the person is to look over. */
  private readonly filled: readonly Element[];
  /** Which of the places it has taken, and for which sizes. */
  private taken = -1;
  private placedFor = '';
  /** What it should not cover, as seen from the element: a page that scrolls moves both. */
  private others: readonly Covered[] = [];

  constructor(layer: HTMLElement, element: Element, message: string, filled: readonly Element[] = []) {
    this.element = element;
    this.layer = layer;
    this.filled = filled;
    this.node.className = 'spirit-confirm';
    this.text.className = 'msg';
    this.node.append(this.text);
    this.say(message);
    layer.append(this.node);
    this.pointAt(element);
  }

  say(message: string): void {
    this.text.textContent = message;
  }

  /** Also at another one, once the site has drawn its button anew. */
  pointAt(element: Element): void {
    this.element = element;
    const { x, y } = boxOf(element);
    // It may stand in a frame, among fields of its own.
    const pages = [document, element.ownerDocument];
    const controls = new Set([...pages.flatMap((page) => [...page.querySelectorAll(CONTROLS)]), ...this.filled]);
    controls.delete(element);
    this.others = [...controls].flatMap((control) => {
      const box = boxOf(control);
      if (this.layer.contains(control) || box.width === 0 || box.height === 0) return [];
      const cost = this.filled.includes(control) ? COST.filled : COST.control;
      return { cost, box: new DOMRect(box.x - x, box.y - y, box.width, box.height) };
    });
    this.placedFor = '';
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

  /** Where it covers the least; it stays there while that stays free. */
  place(): void {
    const { node, layer } = this;
    const box = boxOf(this.element);
    const isDrawn = box.width > 0 || box.height > 0;
    // Its button is being drawn anew.
    if (!isDrawn && this.placedFor !== '' && node.dataset.side !== 'apart') return;
    const { offsetWidth: width, offsetHeight: height } = node;
    const sizes = [width, height, layer.clientWidth, layer.clientHeight];
    const placedFor = [box.x, box.y, box.width, box.height, ...sizes].join();
    if (placedFor === this.placedFor) return;
    this.placedFor = placedFor;
    // Whoever scrolls away from the button looks the fields over.
    const isSeen = shared(box, new DOMRect(0, 0, layer.clientWidth, layer.clientHeight)) > 0;
    const places = this.placesAround(box, width, height).filter(({ side }) =>
      side === 'apart' ? isSeen || !isDrawn : isDrawn,
    );
    const costs = places.map((place) => this.cost(place, new DOMRect(place.x, place.y, width, height), box));
    if (costs[this.taken] !== 0) this.taken = costs.indexOf(Math.min(...costs));
    const { side, x, y } = places[this.taken]!;
    node.dataset.side = side;
    node.style.setProperty('--ax', `${clamp(box.x + box.width / 2 - x, 16, width - 16)}px`);
    node.style.left = `${x}px`;
    node.style.top = `${y}px`;
  }

  /** In the order of preference. */
  private placesAround(box: DOMRect, width: number, height: number): readonly Place[] {
    const [right, bottom] = [this.layer.clientWidth - width - MARGIN, this.layer.clientHeight - height - MARGIN];
    const centre = box.x + box.width / 2;
    const middle = box.y + (box.height - height) / 2;
    const [above, below] = [box.y - GAP - height, box.bottom + GAP];
    const across = (x: number) => clamp(x, MARGIN, right);
    const aside = [across(centre - POINTER), across(centre - width + POINTER)];
    return [
      { side: 'right', x: box.right + GAP, y: middle },
      { side: 'top', x: across(centre - width / 2), y: above },
      { side: 'bottom', x: across(centre - width / 2), y: below },
      { side: 'left', x: box.x - GAP - width, y: middle },
      ...aside.map((x): Place => ({ side: 'top', x, y: above })),
      ...aside.map((x): Place => ({ side: 'bottom', x, y: below })),
      ...[bottom, MARGIN].flatMap((y) => [right, MARGIN].map((x): Place => ({ side: 'apart', x, y }))),
    ];
  }

  private cost({ side }: Place, place: DOMRect, button: DOMRect): number {
    const { clientWidth, clientHeight } = this.layer;
    const leaves =
      place.x < MARGIN ||
      place.y < MARGIN ||
      place.right > clientWidth - MARGIN ||
      place.bottom > clientHeight - MARGIN;
    let cost = leaves ? COST.leaves : 0;
    if (side === 'apart') cost += COST.apart + (shared(place, button) > 0 ? COST.button : 0);
    const seen = new DOMRect(place.x - button.x, place.y - button.y, place.width, place.height);
    for (const other of this.others) {
      const area = shared(seen, other.box);
      if (area > 0) cost += other.cost + area / 10_000;
    }
    return cost;
  }

  /** For looking at it from outside. */
  report(): { text: string; undo: { x: number; y: number; label: string } } {
    const button = this.node.querySelector('button');
    const box = button?.getBoundingClientRect() ?? new DOMRect();
    return {
      text: this.text.textContent,
      undo: {
        x: Math.round(box.x + box.width / 2),
        y: Math.round(box.y + box.height / 2),
        label: button?.textContent ?? '',
      },
    };
  }
}

/** How much of two boxes lies over one another, in square pixels. */
function shared(one: DOMRect, other: DOMRect): number {
  const width = Math.min(one.right, other.right) - Math.max(one.x, other.x);
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.y, other.y);
  return width > 0 && height > 0 ? width * height : 0;
}
