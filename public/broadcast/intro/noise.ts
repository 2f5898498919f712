// Chance for shaders: the same at the same place, at every moment.

export const NOISE = `
float random(vec2 cell) {
  vec3 mixed = fract(vec3(cell.xyx) * 0.1031);
  mixed += dot(mixed, mixed.yzx + 33.33);
  return fract((mixed.x + mixed.y) * mixed.z);
}
/** Soft patches. */
float noise(vec2 place) {
  vec2 cell = floor(place);
  vec2 part = fract(place);
  part *= part * (3.0 - 2.0 * part);
  return mix(
    mix(random(cell), random(cell + vec2(1.0, 0.0)), part.x),
    mix(random(cell + vec2(0.0, 1.0)), random(cell + vec2(1.0, 1.0)), part.x),
    part.y
  );
}`;
