import type { SpiritBody } from './spirit-body.ts';
import { hexColor } from './spirit-styles.ts';

export interface SpiritPicture {
  readonly element: HTMLElement;
  /** How often it was painted anew, not only moved. */
  readonly frames: number;
  draw(body: SpiritBody, fade: number): void;
}

/** Where there is no WebGL: a plain round dot, so that the person still sees where the agent works. */
export class DotPicture implements SpiritPicture {
  readonly element = document.createElement('div');
  readonly frames = 0;

  constructor(color: SpiritBody['P']['color']) {
    Object.assign(this.element.style, {
      position: 'absolute',
      left: '0',
      top: '0',
      width: '100px',
      height: '100px',
      borderRadius: '50%',
      background: hexColor(color),
    });
  }

  draw({ head, R, squeeze, P }: SpiritBody, fade: number): void {
    const { style } = this.element;
    style.opacity = String(fade * (R > P.size / 2 ? P.opacity : 0.9));
    style.transform = `translate(${head.x - 50}px, ${head.y - 50}px) scale(${(R * squeeze) / 50})`;
  }
}
