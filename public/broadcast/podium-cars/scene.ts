// The three cars before their boards, seen as their pictures were taken. The winner's still rolls.

import {
  DirectionalLight,
  EquirectangularReflectionMapping,
  Fog,
  Group,
  HemisphereLight,
  MathUtils,
  PerspectiveCamera,
  Scene,
  Sprite,
  SpriteMaterial,
  type Texture,
  type WebGLRenderer,
} from "three";
import { releaseScene } from "../../js/scene/release";
import { box, canvasMap, matte, panel, skyLight } from "../podium-3d/materials";
import { keepColours } from "../podium-cinematic/post";
import type { CeremonyScene } from "../podium-sequence/ceremony";
import { CALIBRATION } from "./calibration";
import { carGroundPlacement, groundCameraElevation, groundStation, readCarGround } from "./grounding";
import { type Arrival, arrivalAt, STATIONS, type Station } from "./timeline";

export { CALIBRATION };

export interface CarsOptions {
  /** The scene takes it over. */
  sky: Texture;
  /** In finishing order. */
  cars: readonly Texture[];
  logo: HTMLImageElement;
  brandLogo: HTMLImageElement;
}

const TARGET = [-0.8, 1, 0] as const;

export class CarsArrivalScene implements CeremonyScene {
  readonly scene = new Scene();
  readonly camera: PerspectiveCamera;
  readonly carGrounds;
  readonly calibration;
  readonly stations: readonly Station[];
  readonly cameraDistance: number;
  readonly carRoots: Group[] = [];
  readonly carSprites: Sprite[] = [];
  /** The winner's first. */
  readonly boards: Group[] = [];
  readonly #sky;
  readonly #environment;

  constructor(renderer: WebGLRenderer, { sky, cars }: CarsOptions) {
    const { bearing, elevation } = CALIBRATION;
    this.carGrounds = cars.map(({ image }) => readCarGround(image as HTMLImageElement));
    const seenFrom = groundCameraElevation(this.carGrounds[0]!, bearing, elevation);
    this.calibration = { ...CALIBRATION, elevation: seenFrom };
    this.stations = STATIONS.map((station) => groundStation(station, this.calibration, elevation));
    this.cameraDistance = (45 * Math.sin(elevation)) / Math.sin(seenFrom);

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
    this.#environment = skyLight(renderer, sky);
    this.scene.environment = this.#environment.texture;
    this.scene.environmentIntensity = 0.35;
    this.scene.fog = new Fog("#d6c6b2", away + 3, away + 70);
    const sun = new DirectionalLight("#ffe2bd", 3);
    sun.position.set(-20, 17, 6);
    this.scene.add(sun, new HemisphereLight("#cfe0ef", "#6a5a4a", 1.1));

    box(this.scene, 220, 0.12, 140, matte("#4c5052", 0.96), 0, -0.08, 4);
    box(this.scene, 105, 1.1, 0.52, matte("#8f9498", 0.97), 0, 0.55, -6.8);
    for (const station of this.stations) this.#park(station, cars[station.position - 1]!);
    this.setTime(0);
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
    this.carRoots[0]!.position.x = arrival.x;
    this.boards[0]!.rotation.z = arrival.boardAngle;
    return arrival;
  }

  dispose(): void {
    releaseScene(this.scene);
    this.#environment.dispose();
    this.#sky.dispose();
  }

  #park({ position, x, z }: Station, map: Texture): void {
    const image = map.image as HTMLImageElement;
    const placement = carGroundPlacement(this.carGrounds[position - 1]!, this.calibration, image);
    const root = new Group();
    root.position.set(x, 0, z);
    root.userData["placement"] = placement;
    const car = new Sprite(keepColours(new SpriteMaterial({ map, depthTest: false, depthWrite: false })));
    car.center.set(...placement.center);
    car.scale.set(image.width / placement.scale, image.height / placement.scale, 1);
    car.renderOrder = position === 1 ? 12 : 10;
    root.add(car);
    this.scene.add(root);
    this.carRoots.push(root);
    this.carSprites.push(car);

    const board = new Group();
    board.position.set(x + 3.22, 0.018, z);
    this.scene.add(board);
    this.boards.push(board);
    const face = panel(board, 1.02, 1.65, placeMap(position), 0.026, 0.825, 0);
    face.rotation.y = Math.PI / 2;
    Object.assign(face.material, { transparent: true, depthTest: false, depthWrite: false });
    face.renderOrder = 21;
  }
}

function placeMap(position: number): Texture {
  return canvasMap(512, 1024, (pen, width, height) => {
    pen.fillStyle = "#15141b";
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = "#d4d3d8";
    pen.textAlign = "center";
    pen.font = "600px PodiumNumbers";
    pen.fillText(String(position), width / 2, 780);
  });
}
