// The three cars before their boards, seen as their pictures were taken. The winner's still rolls.

import {
  CircleGeometry,
  DirectionalLight,
  EquirectangularReflectionMapping,
  Fog,
  Group,
  HemisphereLight,
  MathUtils,
  type Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  Plane,
  PlaneGeometry,
  Raycaster,
  Scene,
  Sprite,
  SpriteMaterial,
  type Texture,
  Vector2,
  Vector3,
  type WebGLRenderer,
} from "three";
import { releaseScene } from "../../js/scene/release";
import { SKY_TURN } from "../podium-3d/evening";
import { canvasMap, mesh, skyLight } from "../podium-3d/materials";
import type { Logo } from "../podium-3d/stage-pictures";
import { keepColours } from "../podium-cinematic/post";
import type { CeremonyScene } from "../podium-sequence/ceremony";
import { buildBoard } from "./board";
import { CALIBRATION } from "./calibration";
import {
  type CarPlacement,
  carGroundPlacement,
  groundCameraElevation,
  groundStation,
  noseOf,
  pixelsOf,
  readCarGround,
} from "./grounding";
import { buildSet, carMaterials } from "./set";
import { type Arrival, arrivalAt, STATIONS, type Station } from "./timeline";

export { CALIBRATION };

interface CarsOptions {
  /** The scene takes it over. */
  sky: Texture;
  /** In finishing order. */
  cars: readonly Texture[];
  logo: Logo;
  brandLogo: Logo;
}

/** What the camera looks at. */
const TARGET = [-0.8, 1, 0] as const;
/** Metres from there to the camera, if the cars' pictures were taken from the usual height. */
const DISTANCE = 45;
/** From a parked car's middle to its board. The winner's stands where his nose comes to rest. */
const BOARD_AWAY = 3.22;
/** Between the tip of the nose and the middle of the board: half the board, and the lip under the nose. */
const TOUCHING = 0.1;
/** Above the ground by a hair, so that shadows don't flicker through it. */
const CONTACT_HEIGHT = 0.029;
/** Cars are drawn over the whole set, and the winner's over the others. */
const DRAWN = { parked: 10, winner: 12 };

export class CarsArrivalScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly materials = carMaterials();
  readonly camera: PerspectiveCamera;
  readonly carGrounds;
  readonly calibration;
  readonly stations: readonly Station[];
  readonly cameraDistance: number;
  readonly carRoots: Group[] = [];
  readonly carSprites: Sprite[] = [];
  /** Under the wheels that are seen, the rear one first. */
  readonly contactShadows: Mesh[][] = [];
  /** The winner's first. */
  readonly boards: Group[] = [];
  readonly sun = new DirectionalLight("#fff0d4", 3);
  readonly #sky;
  readonly #environment;

  constructor(renderer: WebGLRenderer, { sky, cars, logo, brandLogo }: CarsOptions) {
    const { bearing, elevation } = CALIBRATION;
    this.carGrounds = cars.map(({ image }) => readCarGround(image as HTMLCanvasElement));
    const seenFrom = groundCameraElevation(this.carGrounds[0]!, bearing, elevation);
    this.calibration = { ...CALIBRATION, elevation: seenFrom };
    this.stations = STATIONS.map((station) => groundStation(station, this.calibration, elevation));
    this.cameraDistance = (DISTANCE * Math.sin(elevation)) / Math.sin(seenFrom);

    const away = this.cameraDistance;
    this.camera = new PerspectiveCamera(20, 16 / 9, 0.1, away + 180);
    this.camera.position.set(
      TARGET[0] + away * Math.sin(bearing) * Math.cos(seenFrom),
      TARGET[1] + away * Math.sin(seenFrom),
      TARGET[2] + away * Math.cos(bearing) * Math.cos(seenFrom),
    );
    this.camera.lookAt(...TARGET);
    this.resize(16, 9);

    sky.mapping = EquirectangularReflectionMapping;
    this.#sky = sky;
    this.scene.background = sky;
    this.scene.backgroundIntensity = 0.75;
    this.scene.backgroundRotation.y = SKY_TURN;
    this.#environment = skyLight(renderer, sky);
    this.scene.environment = this.#environment.texture;
    this.scene.environmentIntensity = 0.35;
    this.scene.fog = new Fog("#c9d3da", away + 3, away + 70);
    this.#addLights();

    buildSet(this.scene, this.materials, this.stations, brandLogo);
    for (const station of this.stations) {
      this.#park(station, cars[station.position - 1]!);
      const away = station.position === 1 ? this.#winnersNose() + TOUCHING : BOARD_AWAY;
      this.boards.push(buildBoard(this.scene, station, away, this.materials.dark, logo));
    }
    this.setTime(0);
    for (const parked of [1, 2]) this.updateGroundContacts(parked);
  }

  /** The picture always shows 21 m of ground from side to side. */
  resize(width: number, height: number): void {
    this.camera.aspect = width / height;
    const half = CALIBRATION.viewWidth / (2 * this.cameraDistance * this.camera.aspect);
    this.camera.fov = 2 * MathUtils.radToDeg(Math.atan(half));
    this.camera.updateProjectionMatrix();
  }

  setTime(seconds: number): Arrival {
    const arrival = arrivalAt(seconds);
    const { position } = this.carRoots[0]!;
    if (position.x !== arrival.x) {
      position.x = arrival.x;
      this.updateGroundContacts(0);
    }
    this.boards[0]!.rotation.z = arrival.boardAngle;
    return arrival;
  }

  /** Puts the dark under the wheels where the camera sees them touch the ground. */
  updateGroundContacts(index: number): void {
    const root = this.carRoots[index]!;
    const { rear, front } = this.carGrounds[index]!;
    const ground = new Plane(new Vector3(0, 1, 0), -CONTACT_HEIGHT);
    const ray = new Raycaster();
    for (const [i, wheel] of [rear, front].entries()) {
      const { x, y } = this.#onScreen(index, wheel);
      ray.setFromCamera(new Vector2(x, y), this.camera);
      const hit = ray.ray.intersectPlane(ground, new Vector3());
      if (hit) this.contactShadows[index]![i]!.position.copy(root.worldToLocal(hit));
    }
  }

  /** For whoever wants to know whether the cars stand well: where each is in the picture, whose half is 1. */
  screenSizes(): { depth: number; width: number; groundingError: number }[] {
    return this.carSprites.map((car, index) => {
      const { rear, front, bounds } = this.carGrounds[index]!;
      const [left, right] = [bounds.left, bounds.right].map((column) =>
        this.#onScreen(index, [column, rear[1]]),
      );
      const misses = [rear, front].map((wheel, i) => {
        const dark = this.contactShadows[index]![i]!.getWorldPosition(new Vector3()).project(this.camera);
        const { x, y } = this.#onScreen(index, wheel);
        return Math.hypot(x - dark.x, y - dark.y);
      });
      const place = car.getWorldPosition(new Vector3()).applyMatrix4(this.camera.matrixWorldInverse);
      return { depth: -place.z, width: right!.x - left!.x, groundingError: Math.max(...misses) };
    });
  }

  /** Where the camera sees this pixel of a car's picture. */
  #onScreen(index: number, [column, row]: readonly [number, number]): Vector3 {
    const car = this.carSprites[index]!;
    const { width, height } = this.carGrounds[index]!;
    this.camera.updateMatrixWorld();
    car.updateWorldMatrix(true, false);
    const fromAnchor = new Vector3(
      (column / width - car.center.x) * car.scale.x,
      (1 - row / height - car.center.y) * car.scale.y,
    );
    return car
      .getWorldPosition(new Vector3())
      .applyMatrix4(this.camera.matrixWorldInverse)
      .add(fromAnchor)
      .applyMatrix4(this.camera.projectionMatrix);
  }

  dispose(): void {
    releaseScene(this.scene);
    this.sun.shadow.dispose();
    this.#environment.dispose();
    this.#sky.dispose();
  }

  #park({ position, x, z }: Station, map: Texture): void {
    const image = map.image as HTMLCanvasElement;
    const placement = carGroundPlacement(this.carGrounds[position - 1]!, this.calibration, image);
    const root = new Group();
    root.position.set(x, 0, z);
    root.userData["placement"] = placement;
    const { wheelbase, heading, contacts } = placement;
    const shade = { transparent: true, depthWrite: false };
    const under = new MeshBasicMaterial({ ...shade, map: shadowMap(), opacity: 0.65 });
    const soft = mesh(root, new PlaneGeometry(wheelbase * 1.75, 2.75), under, 0, 0.025);
    soft.rotation.set(-Math.PI / 2, 0, -heading);
    const dark = new MeshBasicMaterial({ ...shade, color: "#101216", opacity: 0.32 });
    this.contactShadows.push(
      contacts.map(([across, along]) => {
        const disc = mesh(root, new CircleGeometry(0.22, 24), dark, across, CONTACT_HEIGHT, along);
        disc.rotation.x = -Math.PI / 2;
        disc.scale.y = 0.65;
        return disc;
      }),
    );
    const picture = keepColours(new SpriteMaterial({ map, depthTest: false, depthWrite: false }));
    const car = new Sprite(picture);
    car.center.set(...placement.center);
    car.scale.set(image.width / placement.scale, image.height / placement.scale, 1);
    car.renderOrder = position === 1 ? DRAWN.winner : DRAWN.parked;
    root.add(car);
    this.scene.add(root);
    this.carRoots.push(root);
    this.carSprites.push(car);
  }

  /** How far it reaches ahead of his station. */
  #winnersNose(): number {
    const picture = pixelsOf(this.carSprites[0]!.material.map!.image as HTMLCanvasElement);
    return noseOf(picture, this.carRoots[0]!.userData["placement"] as CarPlacement, this.calibration);
  }

  #addLights(): void {
    const { sun } = this;
    sun.position.set(-15, 25, 10);
    sun.castShadow = true;
    sun.shadow.mapSize.set(1024, 1024);
    Object.assign(sun.shadow.camera, { left: -18, right: 18, top: 18, bottom: -18, near: 1, far: 70 });
    sun.shadow.bias = -0.0003;
    this.scene.add(sun, sun.target, new HemisphereLight("#d5e5f0", "#6b655c", 1.25));
  }
}

/** Under the whole car. */
function shadowMap(): Texture {
  return canvasMap(256, 128, (pen, width, height) => {
    pen.translate(0, height / 4);
    pen.scale(1, 0.5);
    const soft = pen.createRadialGradient(width / 2, height / 2, 7, width / 2, height / 2, 0.49 * width);
    soft.addColorStop(0, "rgba(0, 0, 0, 0.65)");
    soft.addColorStop(0.55, "rgba(0, 0, 0, 0.4)");
    soft.addColorStop(1, "rgba(0, 0, 0, 0)");
    pen.fillStyle = soft;
    pen.fillRect(0, -height, width, 3 * height);
  });
}
