// Tonight's names and coordinates, written on everything around the globe: the hall's wall and floor, the globe's own grid and the
// band that orbits it.

import {
  CanvasTexture,
  ClampToEdgeWrapping,
  RedFormat,
  RepeatWrapping,
  type Texture,
  type WebGLRenderer,
  type Wrapping,
} from "three";
import { coordinate, type IntroModel, roundText } from "../intro/model";
import { venueIn } from "../intro/place-names";
import { canvas, fittedText, type IntroFamily, loadFonts, type Surface } from "../intro/typography";

/** It goes once around the hall. */
export const WALL_PICTURE = { width: 4096, height: 1024 };

interface EnvironmentTextures {
  wall: Texture;
  floor: Texture;
  grid: Texture;
  outline: Texture;
}

interface Texts {
  venue: string;
  country: string;
  round: string;
  /** In two digits. */
  roundNumber: string;
  /** Degrees, minutes and seconds, and the same in decimals. */
  latitude: readonly [string, string];
  longitude: readonly [string, string];
  caption: string;
}

function textsOf({ series, event, track }: IntroModel): Texts {
  const { latitude, longitude } = track;
  const decimal = (value: number | null | undefined, [positive, negative]: string) =>
    value == null ? "" : `${Math.abs(value).toFixed(4)}° ${value < 0 ? negative : positive}`;
  const country = track.country.toUpperCase();
  return {
    venue: venueIn(`${VENUE.size}px IntroBlack`, track.shortName, VENUE.width),
    country,
    round: roundText(event),
    roundNumber: event.round == null ? "" : String(event.round).padStart(2, "0"),
    latitude: [coordinate(latitude), decimal(latitude, "NS")],
    longitude: [coordinate(longitude, false), decimal(longitude, "EW")],
    caption: `${series.name.toUpperCase()}    ${country}    ${event.year}`,
  };
}

export async function createEnvironmentTextures(
  renderer: WebGLRenderer,
  model: IntroModel,
): Promise<EnvironmentTextures> {
  await loadFonts();
  const texts = textsOf(model);
  const anisotropy = Math.min(8, renderer.capabilities.getMaxAnisotropy());
  const textureOf = (surface: Surface, wrapT: Wrapping = RepeatWrapping) => {
    const texture = new CanvasTexture(surface.canvas);
    // Only the brightness counts; four channels of it would take four times as much.
    return Object.assign(texture, { wrapS: RepeatWrapping, wrapT, anisotropy, format: RedFormat });
  };
  return {
    wall: textureOf(paintWall(texts)),
    floor: textureOf(paintFloor(texts)),
    grid: textureOf(paintGrid()),
    outline: textureOf(paintOutline(texts), ClampToEdgeWrapping),
  };
}

function paintWall({ venue, latitude, longitude, caption }: Texts): Surface {
  const { width, height } = WALL_PICTURE;
  const wall = canvas(width, height);
  const ink = "#040817";
  wall.fillStyle = "#adb2c1";
  wall.fillRect(0, 0, width, height);
  for (const band of [0, 1]) {
    const top = 145 + 315 * band;
    wall.fillStyle = "#080d1d";
    wall.fillRect(0, top - 2, width, 4);
    wall.fillRect(0, top + 258, width, 4);
    // The same twice around the hall, and the lower band half a turn of it further.
    for (const repeat of [-1, 0, 1, 2]) {
      const x = 2048 * repeat + 1024 * band;
      wall.save();
      wall.translate(x + 20, top + 209);
      // There the figures stand closer by, and a long name would run into them.
      if (band) wall.scale(0.882, 1);
      fittedText(wall, venue, {
        width: band ? 930 : VENUE.width,
        size: VENUE.size,
        family: "IntroBlack",
        color: ink,
      });
      wall.restore();
      const [degrees, decimal] = (repeat + band) % 2 ? latitude : longitude;
      const beside = { x: x + (band ? 880 : 1150), color: ink };
      fittedText(wall, degrees, { ...beside, y: top + 98, width: 840, size: 61, family: "IntroWide" });
      fittedText(wall, decimal, { ...beside, y: top + 169, width: 840, size: 61, family: "IntroWide" });
      fittedText(wall, caption, {
        ...beside,
        y: top + 218,
        width: 880,
        size: 18,
        family: "IntroBold",
        spacing: 5,
      });
    }
  }
  return wall;
}

/** Its name on the wall, in pixels of that: as large as it may be, and how wide. */
const VENUE = { size: 196, width: 1060 };
const FLOOR = 4096;
const FLOOR_MIDDLE = FLOOR / 2;
/** In a wider one, countries would run into the round beside them. */
const NAME_FACE = "IntroDigits";

function paintFloor({ venue, country, round, latitude, longitude }: Texts): Surface {
  // It is never seen sharper than at half the size.
  const floor = canvas(FLOOR / 2, FLOOR / 2);
  floor.scale(0.5, 0.5);
  floor.fillStyle = "#fff";
  floor.fillRect(0, 0, FLOOR, FLOOR);
  floor.strokeStyle = "#616875";
  floor.fillStyle = "#1c2130";
  floor.lineWidth = 3;
  const longest = Math.max([...venue].length, [...country].length);
  for (const [ring, radius] of [1270, 1750].entries()) {
    for (const edge of [30, 49]) {
      floor.beginPath();
      floor.arc(FLOOR_MIDDLE, FLOOR_MIDDLE, radius + edge, 0, Math.PI * 2);
      floor.stroke();
    }
    const size = Math.min(ring ? 156 : 146, 900 / longest);
    for (let k = 0; k < 8; k++) {
      const angle = (k * Math.PI) / 4 + ring * 0.11;
      const beside = angle + 0.32;
      if (ring) {
        const [degrees, decimal] = k % 2 ? longitude : latitude;
        writeAround(floor, venue, radius - 20, angle, NAME_FACE, size);
        writeAround(floor, degrees, radius - 33, beside, "IntroRegular", 34);
        writeAround(floor, decimal, radius - 71, beside, "IntroRegular", 34);
      } else {
        writeAround(floor, country, radius - 20, angle, NAME_FACE, size);
        writeAround(floor, round, radius - 20, beside, "IntroRegular", 48);
      }
    }
  }
  return floor;
}

/** Clockwise around the floor's middle, with `middle` in radians from the top. */
function writeAround(
  floor: Surface,
  text: string,
  radius: number,
  middle: number,
  face: IntroFamily,
  size: number,
): void {
  floor.font = `${size}px ${face}`;
  let angle = middle - floor.measureText(text).width / (2 * radius);
  for (const letter of text) {
    const width = floor.measureText(letter).width;
    angle += width / (2 * radius);
    floor.save();
    floor.translate(FLOOR_MIDDLE, FLOOR_MIDDLE);
    floor.rotate(angle);
    floor.fillText(letter, -width / 2, -radius);
    floor.restore();
    angle += width / (2 * radius);
  }
}

function paintGrid(): Surface {
  const [width, height] = [4096, 2048];
  const grid = canvas(width, height);
  grid.fillRect(0, 0, width, height);
  const x = (longitude: number) => ((longitude + 180) / 360) * width;
  const y = (latitude: number) => ((90 - latitude) / 180) * height;
  grid.strokeStyle = "rgba(218,242,255,.51)";
  grid.lineWidth = 1.7;
  grid.beginPath();
  for (let longitude = -180; longitude <= 180; longitude += 15) {
    grid.moveTo(x(longitude), 0);
    grid.lineTo(x(longitude), height);
  }
  for (let latitude = -80; latitude <= 80; latitude += 10) {
    grid.moveTo(0, y(latitude));
    grid.lineTo(width, y(latitude));
  }
  grid.stroke();
  grid.fillStyle = "#fff";
  grid.font = "17px IntroBold";
  for (let latitude = -80; latitude <= 80; latitude += 10) {
    const label = `${latitude > 0 ? "N" : latitude < 0 ? "S" : "E"}${Math.abs(latitude)}°`;
    for (let longitude = -180; longitude < 180; longitude += 30) {
      grid.fillRect(x(longitude) - 1.7, y(latitude) - 1.7, 3.4, 3.4);
      grid.fillText(label, x(longitude) + 6, y(latitude) - 3);
    }
  }
  return grid;
}

function paintOutline({ country, roundNumber }: Texts): Surface {
  const outline = canvas(2048, 256);
  outline.fillRect(0, 0, 2048, 256);
  outline.font = "150px IntroBlack";
  // Letters consist of pieces that overlap. Only the outer half of the lines stays, which runs around all of them.
  Object.assign(outline, { strokeStyle: "#fff", lineWidth: 3, lineJoin: "round" });
  outline.save();
  outline.translate(180, 0);
  outline.scale(Math.min(1.78, 1680 / outline.measureText(country).width), 1);
  outline.strokeText(country, 0, 140);
  outline.fillStyle = "#000";
  outline.fillText(country, 0, 140);
  outline.restore();
  outline.fillStyle = "#dedfe5";
  outline.font = "18px IntroWide";
  for (let x = 190; x < 2048; x += 288) outline.fillText(roundNumber, x, 19);
  return outline;
}
