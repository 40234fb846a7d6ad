/*
 * Draws the spirit on a small WebGL canvas that follows its head, with a plain dot as the
 * fallback. Each `draw` first picks the canvas size, then compares the body with the last painted
 * state: an unchanged one costs only a CSS transform, a changed one is painted again. `drawn`
 * holds that state, and setting it to null forces a fresh picture. Failing shaders lead to the dot
 * at the start, a lost graphics context leads to it later.
 */
import { BLOB_SHADER, CORNER_SHADER } from './blob-shader.ts';
import { DotPicture, type SpiritPicture } from './dot-picture.ts';
import { clamp } from './easing.ts';
import { RING_POINTS, type SpiritBody } from './spirit-body.ts';

/** Pictures a second, for the noise inside a big cursor and for a changing outline. */
const NOISE_FPS = 15;
const SHAPE_FPS = 20;
/** What counts as another outline. */
const SHAPE_PX = 0.5;

interface Drawn {
  readonly time: number;
  readonly fade: number;
  readonly radii: readonly number[];
  readonly head: { readonly x: number; readonly y: number };
  readonly left: number;
  readonly top: number;
}

/** Painted only as often as it visibly changes; between two pictures the last one is moved. */
class BlobPicture implements SpiritPicture {
  readonly element: HTMLCanvasElement;
  frames = 0;
  private readonly gl: WebGLRenderingContext;
  /**
   * A null location is remembered as well; only undefined means that a name hasn't been looked up
   * yet.
   */
  private readonly places = new Map<string, WebGLUniformLocation | null>();
  private readonly program: WebGLProgram;
  private readonly software: boolean;
  /**
   * Four bytes for each ring point: the high and the low byte of its radius, then two that stay
   * zero.
   */
  private readonly radii = new Uint8Array(RING_POINTS * 4);
  /**
   * Null until the first `fit`, so that the first comparison always differs and the canvas gets
   * its size.
   */
  private big: boolean | null = null;
  private half = 0;
  private ratio = 1;
  private drawn: Drawn | null = null;

  /** Null where the browser can't draw it. */
  static create(): BlobPicture | null {
    const canvas = document.createElement('canvas');
    const gl = canvas.getContext('webgl', { premultipliedAlpha: true, alpha: true, antialias: false });
    try {
      // `prepare` throws when a shader can't be built; the catch turns that into null, the same
      // answer as for a missing context.
      return gl && new BlobPicture(canvas, gl);
    } catch {
      return null;
    }
  }

  private constructor(canvas: HTMLCanvasElement, gl: WebGLRenderingContext) {
    this.element = canvas;
    this.gl = gl;
    Object.assign(canvas.style, { position: 'absolute', left: '0', top: '0', transformOrigin: '0 0' });
    const names = gl.getExtension('WEBGL_debug_renderer_info');
    const renderer = String(gl.getParameter(names ? names.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
    this.software = /swiftshader|software|llvmpipe|basic render/i.test(renderer);
    this.program = prepare(gl);
  }

  draw(body: SpiritBody, fade: number): void {
    if (fade === 0) {
      // Cleared once, on the first call with a fade of zero; further calls find `drawn` null and
      // do nothing.
      if (this.drawn) this.gl.clear(this.gl.COLOR_BUFFER_BIT);
      this.drawn = null;
      return;
    }
    this.fit(body);
    const last = this.drawn;
    if (last && !this.hasChanged(last, body, fade)) {
      // Keeps the painted distance between canvas and head: with `left` at 100 and the head going
      // from 150 to 153, the canvas goes to 103.
      this.moveTo(last.left + body.head.x - last.head.x, last.top + body.head.y - last.head.y);
      return;
    }
    // Rounded to whole canvas pixels so the picture isn't resampled. With a ratio of 2, a half of
    // 40 and the head at 100.3, 60.3 becomes 60.5; the `head` uniform makes up for the difference.
    const left = Math.round((body.head.x - this.half) * this.ratio) / this.ratio;
    const top = Math.round((body.head.y - this.half) * this.ratio) / this.ratio;
    const radii = body.ring.map(({ radius }) => radius);
    const { x, y } = body.head;
    this.drawn = { time: body.time, fade, radii, head: { x, y }, left, top };
    this.frames += 1;
    this.moveTo(left, top);
    this.paint(body, this.drawn);
  }

  private moveTo(left: number, top: number): void {
    this.element.style.transform = `translate(${left}px, ${top}px)`;
  }

  /** A big and a small square; between the two sizes it stays with the one it has. */
  private fit(body: SpiritBody): void {
    const radius = Math.max(body.R, body.Rt);
    // Two thresholds keep the size from flickering. With `small` at 10 it turns big above 15 and
    // small again only at 13 or less.
    const big = radius > (this.big ? 1.3 : 1.5) * body.small;
    if (big === this.big) return;
    this.big = big;
    this.half = Math.ceil(2 * (big ? body.big : 1.5 * body.small) + 12);
    const screen = devicePixelRatio || 1;
    const bigRatio = this.software ? 0.5 : Math.min(screen, 1);
    this.ratio = big ? bigRatio : Math.min(screen, 2);
    const side = Math.round(2 * this.half * this.ratio);
    Object.assign(this.element, { width: side, height: side });
    Object.assign(this.element.style, { width: `${2 * this.half}px`, height: `${2 * this.half}px` });
    this.gl.viewport(0, 0, side, side);
    // Setting the width or height of a canvas empties it, so the next picture must be painted and
    // not just moved.
    this.drawn = null;
  }

  private hasChanged(last: Drawn, body: SpiritBody, fade: number): boolean {
    const since = body.time - last.time;
    const faded = Math.abs(fade - last.fade);
    // A big cursor is repainted at the noise rate even if its outline rests. A jump in fade
    // doesn't wait for either rate.
    if ((this.big && since >= 1 / NOISE_FPS) || faded > 0.15) return true;
    // The 2 ms of slack let a frame that comes slightly before the full 50 ms still count.
    if (since < 1 / SHAPE_FPS - 0.002) return false;
    return (
      faded > 0.01 || body.ring.some(({ radius }, index) => Math.abs(radius - (last.radii[index] ?? 0)) > SHAPE_PX)
    );
  }

  private paint(body: SpiritBody, { radii, fade, left, top }: Drawn): void {
    const { gl } = this;
    const { P } = body;
    // The lower bound avoids a division by zero when all radii are zero.
    const most = Math.max(0.001, ...radii) * 1.0001;
    for (const [index, radius] of radii.entries()) {
      // Spreads a radius over 16 bits, relative to the largest. If that is 40, a radius of 20
      // gives 32764, stored as 127 and 252; the shader multiplies by `most` to get it back.
      const share = Math.round((Math.max(0, radius) / most) * 65535);
      this.radii[index * 4] = share >> 8;
      this.radii[index * 4 + 1] = share & 255;
    }
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, RING_POINTS, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, this.radii);
    const [red, green, blue] = P.color;
    gl.uniform3f(this.place('color'), red / 255, green / 255, blue / 255);
    gl.uniform2f(this.place('head'), body.head.x - left, body.head.y - top);
    const values = {
      side: 2 * this.half,
      ratio: this.ratio,
      time: body.time * P.warpSpeed,
      soft: P.soft,
      warp: this.big ? P.warp : 0,
      inner: this.big ? P.inner : 0,
      opacity: P.opacity,
      smallness: clamp((body.big - body.R) / (body.big - body.small), 0, 1),
      radius: body.R,
      most,
      fade,
    };
    // The keys must match the uniform names in the shader. WebGL silently ignores a null location,
    // so a misspelt one raises no error.
    for (const [name, value] of Object.entries(values)) gl.uniform1f(this.place(name), value);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  }

  private place(name: string): WebGLUniformLocation | null {
    const known = this.places.get(name);
    if (known !== undefined) return known;
    const found = this.gl.getUniformLocation(this.program, name);
    this.places.set(name, found);
    return found;
  }
}

/** Into the layer; another takes its place when the browser takes the graphics away. */
export function showPicture(layer: HTMLElement, body: SpiritBody): { current: SpiritPicture } {
  const shown: { current: SpiritPicture } = { current: BlobPicture.create() ?? new DotPicture(body.P.color) };
  shown.current.element.addEventListener('webglcontextlost', () => {
    const dot = new DotPicture(body.P.color);
    shown.current.element.replaceWith(dot.element);
    // Callers have to read `current` anew each time, since a kept picture would be the removed
    // canvas.
    shown.current = dot;
  });
  layer.append(shown.current.element);
  return shown;
}

function prepare(gl: WebGLRenderingContext): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, CORNER_SHADER],
    [gl.FRAGMENT_SHADER, BLOB_SHADER],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) throw new Error('Spirit shader failed to compile');
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    // A lost context also reports a failed compile; that case is left to the `webglcontextlost`
    // listener.
    if (!(gl.getShaderParameter(shader, gl.COMPILE_STATUS) || gl.isContextLost()))
      throw new Error(gl.getShaderInfoLog(shader) || 'Spirit shader failed to compile');
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  // Four corners of clip space, drawn as a triangle strip that covers the whole canvas.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
  const corner = gl.getAttribLocation(program, 'corner');
  gl.enableVertexAttribArray(corner);
  gl.vertexAttribPointer(corner, 2, gl.FLOAT, false, 0, 0);
  gl.enable(gl.BLEND);
  // The shader's colour is already multiplied by alpha, so the source factor is one.
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  // Blending neighbouring texels would mix high and low bytes into wrong radii; the shader
  // interpolates after decoding.
  for (const side of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(gl.TEXTURE_2D, side, gl.NEAREST);
  for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE);
  return program;
}
