// Everything heavy that the ceremony's scenes share, loaded at once: a ceremony is only ready when all of it is there.

import type { BufferGeometry, CanvasTexture, DataTexture, Texture } from "three";
import { type GLTF, GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { HDRLoader } from "three/addons/loaders/HDRLoader.js";
import { carAddress } from "../../js/common/car-picture";
import { loadColours, loadPicture } from "../../js/scene/pictures";
import { type CoarseTriangles, loadCoarseTriangles } from "../podium-3d/coarse";
import { type HairAsset, loadDriverHair } from "../podium-3d/hair";
import { canvasMap, type Point } from "../podium-3d/materials";
import { loadShapes } from "../podium-3d/shapes";
import type { Logo } from "../podium-3d/stage-pictures";
import { readCarGround } from "../podium-cars/grounding";
import type { CapAssets } from "../podium-cinematic/cap";

type SeatedPart = "head" | "suit" | "hands";
type StandingPart =
  | SeatedPart
  | "suitHandOnChest"
  | "handsOnChest"
  | "officialBody"
  | "shoes"
  | "crowdDetailed"
  | "crowdDetailedHead"
  | "crowdSimple"
  | "crowdSimpleHead";

export interface Joint {
  name: string;
  start: Point;
  end: Point;
}

interface Measures {
  headPosition: Point;
  /** The driver's left eye first, in the head's own coordinates. */
  eyeCenters: readonly [Point, Point];
  headwearScale: Point;
  joints: readonly Joint[];
  anatomy: string;
}

type Person<Part extends string> = Measures & Record<Part, BufferGeometry>;

export type StandingFile = Person<StandingPart>;
export type SeatedFile = Person<SeatedPart>;

export type PersonAssets<Part extends string = SeatedPart> = Person<Part> & {
  faceMap: Texture;
  hairAsset: HairAsset;
};
export type StandingAssets = PersonAssets<StandingPart> & {
  coarse?: CoarseTriangles;
};

export interface SequenceAssets {
  standing: StandingAssets;
  seated: PersonAssets;
  sky: DataTexture;
  handAsset: GLTF;
  logo: Logo;
  seriesLogo: Logo;
  /** In the order of their addresses. */
  cars: readonly Texture[];
  /** Loaded beside these. */
  cap?: CapAssets;
}

const ADDRESSES = {
  standing: "/broadcast/podium-3d/assets/ceremony-people.json",
  seated: "/broadcast/podium-room/assets/seated-people.json",
  face: "/broadcast/podium-3d/assets/male-skin.webp",
  sky: "/broadcast/podium-3d/assets/sky.hdr",
  hand: "/broadcast/podium-champagne/assets/right-hand.glb",
  logo: "/assets/branding/tarvel-logo-light.png",
};
const PACKAGED_CARS = (["1", "2", "3"] as const).map((number) =>
  carAddress({ kind: "gt", colors: ["A5161D", "F2E6CF", "1C2733"], number }, "podium"),
);

export async function loadSequenceAssets({
  carUrls = PACKAGED_CARS,
  seriesLogo = ADDRESSES.logo,
}: {
  carUrls?: readonly (string | undefined)[];
  /** Its address, or the picture itself where it is a drawing: only pages can paint these. */
  seriesLogo?: string | Logo;
} = {}): Promise<SequenceAssets> {
  const [standing, seated, coarse, faceMap, hairAsset, sky, handAsset, logo, ownLogo, cars] =
    await Promise.all([
      loadShapes<StandingFile>(ADDRESSES.standing),
      loadShapes<SeatedFile>(ADDRESSES.seated),
      loadCoarseTriangles(),
      loadColours(ADDRESSES.face),
      loadDriverHair(),
      new HDRLoader().loadAsync(ADDRESSES.sky),
      new GLTFLoader().loadAsync(ADDRESSES.hand),
      loadPicture(ADDRESSES.logo),
      typeof seriesLogo === "string"
        ? loadPicture(seriesLogo).catch((error) => missed(seriesLogo, error))
        : seriesLogo,
      Promise.all(carUrls.map((address, i) => loadCar(address, PACKAGED_CARS[i % 3]!))),
    ]);
  const shared = { faceMap, hairAsset };
  return {
    standing: { ...standing, ...shared, coarse },
    seated: { ...seated, ...shared },
    sky,
    handAsset,
    logo,
    seriesLogo: ownLogo ?? logo,
    cars,
  };
}

/** One bad picture must not cost the ceremony: a car that can't stand on the ground makes room for ours. */
async function loadCar(address = "", packaged: string): Promise<Texture> {
  try {
    const car = await carMap(address || packaged);
    readCarGround(car.image);
    return car;
  } catch (error) {
    missed(address, error as Partial<Error>);
    return carMap(packaged);
  }
}

async function carMap(address: string): Promise<CanvasTexture<HTMLCanvasElement>> {
  const picture = await loadPicture(address);
  return canvasMap(picture.width, picture.height, (pen) => pen.drawImage(picture, 0, 0));
}

/** Whoever wonders about another car or logo finds the reason in the page's console. */
function missed(address: string, { message = "it can't be loaded" }: Partial<Error>): undefined {
  console.warn(`[podium] Goes on without ${address}: ${message}`);
}
