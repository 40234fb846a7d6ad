/**
 * Two shaders that paint a blob on a canvas-wide rectangle. The fragment shader takes each pixel's
 * offset from `head`, with y pointing down, and shifts it by noise if `warp` is above zero. The
 * angle then selects two neighbouring radii, each decoded from two bytes and scaled by `most`;
 * straight right gives index 32, and `mod` joins 64 back to 0 so the outline closes. The distance
 * to the blended radius becomes a soft alpha, which `inner` may mottle. The colour leaves
 * multiplied by alpha, as the blending expects, and 64 must equal the texture's width.
 */
export const CORNER_SHADER = `
attribute vec2 corner;
void main() { gl_Position = vec4(corner, 0.0, 1.0); }
`;

/** A soft drop: its outline comes as 64 radii in a texture, its edge and its inside live by slow noise. */
export const BLOB_SHADER = `
precision highp float;
uniform sampler2D radii;
uniform vec3 color;
uniform vec2 head;
uniform float side, ratio, time, soft, warp, inner, opacity, smallness, radius, most, fade;

float hash(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }

float noise(vec2 p) {
  vec2 cell = floor(p), part = fract(p);
  part = part * part * (3.0 - 2.0 * part);
  return mix(
    mix(hash(cell), hash(cell + vec2(1.0, 0.0)), part.x),
    mix(hash(cell + vec2(0.0, 1.0)), hash(cell + vec2(1.0, 1.0)), part.x),
    part.y
  );
}

float clouds(vec2 p) {
  float sum = 0.0, share = 0.5;
  for (int octave = 0; octave < 4; octave++) {
    sum += share * noise(p);
    p = p * 2.03 + 17.1;
    share *= 0.5;
  }
  return sum;
}

float radiusAt(float index) {
  vec4 texel = texture2D(radii, vec2((mod(index, 64.0) + 0.5) / 64.0, 0.5)) * 255.0;
  return (floor(texel.r + 0.5) * 256.0 + floor(texel.g + 0.5)) / 65535.0 * most;
}

void main() {
  vec2 p = vec2(gl_FragCoord.x, side * ratio - gl_FragCoord.y) / ratio - head;
  if (warp > 0.0) {
    vec2 at = p / radius * 1.3;
    vec2 drift = vec2(clouds(at + vec2(time, 0.0)), clouds(at + vec2(5.2, time + 1.3))) - 0.5;
    p += drift * 2.0 * warp * (1.0 - 0.6 * smallness) * radius;
  }
  float index = (atan(p.y, p.x) / 6.2831853 + 0.5) * 64.0;
  float edge = mix(radiusAt(floor(index)), radiusAt(floor(index) + 1.0), fract(index));
  float outside = (length(p) - edge) / radius;
  float softness = soft * (1.0 - 0.75 * smallness) + 0.015;
  float alpha = 1.0 - smoothstep(-softness, 0.6 * softness, outside);
  if (inner > 0.0) {
    float texture = 0.5 + 1.1 * clouds(p / radius * 1.6 + vec2(-0.6, 0.4) * time);
    alpha *= mix(1.0, texture, inner * (1.0 - 0.5 * smallness));
    alpha *= mix(1.0, 0.85 + 0.35 * clamp(-outside, 0.0, 1.0), 0.6 * inner);
  }
  alpha = clamp(alpha * mix(opacity, 0.9, smallness), 0.0, 1.0) * fade;
  gl_FragColor = vec4(color * alpha, alpha);
}
`;
