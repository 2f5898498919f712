// The cars in the picture, with their shadows and trails.

import { Group, Mesh, MeshBasicMaterial, RingGeometry, type Scene, Vector3 } from "three";
import { clamp, wrapAngle } from "../scene/numbers";
import { type Car, makeCar, makeCarShadow, WHEEL_RADIUS } from "./car";
import type { RaceCar, RaceSource } from "./race-car";
import type { TrackModel } from "./track";
import { TRAIL_LEN, Trail } from "./trail";
import type { MapView } from "./view";

interface CarVisual {
  root: Group;
  body: Car;
  trail: Trail;
  /** Where a simulated car truly is. */
  ghost: Mesh;
  /** The colours it was built with. */
  paint: string;
  yaw: number;
  wheelSpin: number;
  world: Vector3;
  /** Not placed yet. */
  fresh: boolean;
  seen: boolean;
}

/** Metres from the middle of the car to where its trail begins. */
const TAIL = 2.6;
/** Metres to the camera from which on cars keep their size in the picture, and so many times larger than they are at most. */
const KEEPS_SIZE = { from: 230, most: 5.5 };
/** How fast a car turns after the road, in shares of a second. */
const TURNING = 12;
/** From the steering wheel's turn to that of the front wheels, in radians. */
const STEERING = { ratio: 12, most: 0.5 };
/** Metres: half its width, and from one of its points to the next. Behind cars that are drawn larger it is also wider and fainter. */
const TRAIL = { halfWidth: 0.36, every: 0.6, wider: 0.3, fainter: 0.45 };
/** Rings where simulated cars truly are would only hide cars that are drawn larger than this. */
const LARGEST_WITH_RING = 1.4;

export class CarVisuals {
  readonly visuals = new Map<number, CarVisual>();
  private readonly ring = new RingGeometry(1.25, 1.5, 28).rotateX(-Math.PI / 2);
  private readonly point = { x: 0, z: 0 };
  private readonly tangent = { x: 0, z: 0 };
  private readonly tail = { x: 0, z: 0 };

  constructor(
    private readonly scene: Scene,
    private readonly track: TrackModel,
    private readonly view: MapView,
  ) {}

  placeCars(race: RaceSource, dt: number, cameraDistance: number): void {
    const scale = clamp(cameraDistance / KEEPS_SIZE.from, 1, KEEPS_SIZE.most);
    for (const visual of this.visuals.values()) visual.seen = false;
    for (const car of race.cars) this.place(car, this.visualFor(car), scale, dt);
    for (const { seen, root, trail, ghost } of this.visuals.values()) {
      if (!seen) root.visible = trail.mesh.visible = ghost.visible = false;
    }
  }

  visualFor(car: RaceCar): CarVisual {
    const paint = [car.primary, car.accent, car.helmet, car.trail].join("|");
    const known = this.visuals.get(car.idx);
    if (known?.paint === paint) return known;
    if (known) this.dropVisual(known);

    const root = new Group();
    const body = makeCar(car);
    root.add(body, makeCarShadow());
    const trail = new Trail(car.trail, this.view.trailSolid);
    const ghost = new Mesh(
      this.ring,
      new MeshBasicMaterial({
        color: "#fff",
        opacity: 0.75,
        transparent: true,
        depthTest: false,
        fog: false,
      }),
    );
    ghost.renderOrder = 8;
    ghost.visible = false;
    this.scene.add(root, trail.mesh, ghost);
    const visual: CarVisual = {
      root,
      body,
      trail,
      ghost,
      paint,
      wheelSpin: 0,
      seen: true,
      yaw: known?.yaw ?? 0,
      world: known?.world ?? new Vector3(),
      fresh: known?.fresh ?? true,
    };
    // New colours neither cut the trail nor turn the car.
    if (known) trail.points = known.trail.points;
    root.visible = known?.root.visible ?? true;
    this.visuals.set(car.idx, visual);
    return visual;
  }

  setTrailSolidity(solid: number): void {
    for (const { trail } of this.visuals.values()) trail.mesh.material.uniforms["uSolid"]!.value = solid;
  }

  clearTrails(): void {
    for (const { trail } of this.visuals.values()) trail.reset();
  }

  private dropVisual({ root, body, trail, ghost }: CarVisual): void {
    this.scene.remove(root, trail.mesh, ghost);
    body.dispose();
    trail.dispose();
    (ghost.material as MeshBasicMaterial).dispose();
  }

  private place(car: RaceCar, visual: CarVisual, scale: number, dt: number): void {
    const { track, view } = this;
    const { root, body, trail, ghost, world } = visual;
    const { x, z } = track.point(car.s, car.seenLat, this.point);
    const along = track.tangent(car.s, this.tangent);
    const drift = car.latV / Math.max(car.speed, 10);
    const heading = Math.atan2(along.x + along.z * drift, along.z - along.x * drift);
    if (visual.fresh || car.jumped || !root.visible) {
      visual.yaw = heading;
      visual.fresh = car.jumped = false;
      trail.reset();
    }
    visual.seen = root.visible = trail.mesh.visible = true;
    visual.yaw += wrapAngle(heading - visual.yaw) * Math.min(1, dt * TURNING);
    world.set(x, 0, z);
    root.position.copy(world);
    root.rotation.y = visual.yaw;
    root.scale.setScalar(scale);

    visual.wheelSpin = (visual.wheelSpin + (car.speed * dt) / WHEEL_RADIUS) % (2 * Math.PI);
    for (const wheel of body.wheels) wheel.rotation.x = visual.wheelSpin;
    const steering = Number.isFinite(car.steer) ? car.steer / STEERING.ratio : 0;
    for (const wheel of body.steered) wheel.rotation.y = clamp(steering, -STEERING.most, STEERING.most);

    this.tail.x = x - Math.sin(visual.yaw) * TAIL * scale;
    this.tail.z = z - Math.cos(visual.yaw) * TAIL * scale;
    trail.push(this.tail.x, this.tail.z, TRAIL.every * scale);
    const halfWidth = TRAIL.halfWidth * scale * (1 + (scale - 1) * TRAIL.wider);
    trail.rebuild(this.tail, halfWidth, TRAIL_LEN * scale);
    trail.mesh.material.uniforms["uIntensity"]!.value = view.trailGlow / (1 + (scale - 1) * TRAIL.fainter);

    ghost.visible = view.showTruth && scale < LARGEST_WITH_RING && Number.isFinite(car.trueLat);
    if (ghost.visible) {
      const truly = track.point(car.trueS ?? car.s, car.trueLat, this.point);
      ghost.position.set(truly.x, 0.12, truly.z);
    }
  }
}
