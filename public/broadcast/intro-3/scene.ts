// The circuit, seen from the air: it draws itself in the direction of the lap, its sectors take their colours, and its figures stand
// below it.

import {
  Color,
  DoubleSide,
  LinearSRGBColorSpace,
  Matrix3,
  Mesh,
  ShaderMaterial,
  Vector2,
  type WebGLRenderer,
} from "three";
import type { IntroScenePart } from "../intro/composition";
import { createFlatPicture } from "../intro/flat-picture";
import type { IntroModel } from "../intro/model";
import { LIGHT, PALETTE } from "../intro/palette";
import { drawTrackStat } from "../intro/track-info-typography";
import { fitCircuit } from "../intro/track-layout";
import { canvas, fittedText, type Surface } from "../intro/typography";
import { circuitGeometry, projectedVertex } from "./geometry";
import { clamp, DURATION, HEIGHT, layerState, WIDTH } from "./timeline";

export async function createIntroScene(
  _: HTMLCanvasElement,
  { renderer, content }: { renderer: WebGLRenderer; content: { model: IntroModel } },
): Promise<IntroScenePart> {
  const { track } = content.model;
  const { points, arc } = fitCircuit(track.geometry!.points!);
  const uniforms = {
    worldToScreen: { value: new Matrix3() },
    heightScale: { value: 1 },
    lift: { value: 0 },
    draw: { value: 0 },
    sectors: { value: 0 },
    cover: { value: 0 },
    sectorEnds: { value: new Vector2(track.sectors[1], track.sectors[2]) },
    // As they are written: nothing here goes through linear light.
    colours: { value: PALETTE.sectors.map((colour) => new Color().setStyle(colour, LinearSRGBColorSpace)) },
  };
  const ribbon = new Mesh(
    circuitGeometry(points, arc),
    new ShaderMaterial({
      uniforms,
      vertexShader: projectedVertex,
      fragmentShader: RIBBON,
      side: DoubleSide,
      transparent: true,
      depthTest: false,
    }),
  );
  ribbon.frustumCulled = false;
  ribbon.renderOrder = 10;
  const part = await createFlatPicture(renderer, paintGround(content.model), {
    duration: DURATION,
    enter: { from: LIGHT, seconds: 0.55 },
    leave: { to: 0, at: 21.15 },
  });
  part.scene.add(ribbon);
  const layers = layerState(0);

  function renderAt(localTime: number): void {
    const t = clamp(localTime, 0, DURATION);
    layerState(t, layers);
    uniforms.draw.value = layers.draw;
    uniforms.sectors.value = layers.sectors;
    uniforms.lift.value = layers.lift;
    uniforms.cover.value = clamp((t - 21.15) / (DURATION - 21.15));
    part.renderAt(t);
  }
  // Or the film would stand still while the first picture of the track is compiled.
  renderAt(DURATION);

  return {
    ...part,
    renderAt,
    dispose() {
      ribbon.geometry.dispose();
      ribbon.material.dispose();
      part.dispose();
    },
  };
}

const RIBBON = `
uniform float draw;
uniform float sectors;
uniform float lift;
uniform float cover;
uniform vec2 sectorEnds;
uniform vec3 colours[3];
varying float vLap;
varying float vSide;
varying float vHeight;
void main() {
  if (vLap > draw) discard;
  vec3 sector = vLap < sectorEnds.x ? colours[0] : vLap < sectorEnds.y ? colours[1] : colours[2];
  vec3 colour = mix(vec3(0.92), sector, sectors);
  // The light that draws the lap runs ahead of it.
  colour = mix(colour, vec3(1.0), smoothstep(draw - 0.03, draw, vLap) * step(draw, 0.999));
  float wall = (1.0 - vHeight) * lift;
  gl_FragColor = vec4(colour * (1.0 - 0.75 * wall) * (1.0 - smoothstep(0.0, 1.0, cover)), 1.0 - 0.45 * wall);
}`;

function paintGround({ event, track }: IntroModel): Surface {
  const surface = canvas(WIDTH, HEIGHT);
  const ground = surface.createRadialGradient(
    WIDTH * 0.42,
    HEIGHT * 0.3,
    0,
    WIDTH / 2,
    HEIGHT / 2,
    WIDTH * 0.65,
  );
  ground.addColorStop(0, "#2a2738");
  ground.addColorStop(1, PALETTE.stage);
  surface.fillStyle = ground;
  surface.fillRect(0, 0, WIDTH, HEIGHT);
  fittedText(surface, track.name.toUpperCase(), {
    x: 90,
    y: 92,
    width: 1000,
    size: 44,
    family: "IntroBlack",
  });
  const place = [event.round ? `ROUND ${event.round}` : "", track.country.toUpperCase()].filter(Boolean);
  const look = { size: 24, color: PALETTE.quietText } as const;
  fittedText(surface, place.join("  ·  "), { x: 90, y: 130, width: 1000, ...look });
  for (const [i, stat] of track.stats.entries()) {
    drawTrackStat(surface, stat, {
      ...{ x: 90 + 500 * i, width: 450, labelY: 772, labelSize: 21, valueY: 826, valueSize: 42 },
    });
  }
  return surface;
}
