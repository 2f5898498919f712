// The pictures of cars that graphics ask for. Each is painted once, beside the host: meanwhile a race is on air.

import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { readCarAddress } from "../../../public/js/common/car-picture";
import type { PaintedCar, PaintOrder } from "./car-painter";

export interface CarPictures {
  /** The PNG behind a served address, if it is the address of a car. */
  find(address: string): Promise<Uint8Array | undefined>;
}

/** About a megabyte each. */
const KEPT = 16;
/** The layers take a lot of memory, and whoever shows cars shows several at once. */
const IDLE_MS = 20_000;

export function createCarPictures(programFolder: string): CarPictures {
  const pictures = new Map<string, Promise<Uint8Array>>();
  const waiting = new Map<number, { resolve(picture: Uint8Array): void; reject(error: Error): void }>();
  let painter: Worker | undefined;
  let rest: NodeJS.Timeout | undefined;
  let lastId = 0;

  function start(): Worker {
    const started = new Worker(join(programFolder, "dist", "car-painter.mjs"), {
      workerData: join(programFolder, "assets", "cars"),
    });
    // The host ends without asking it.
    started.unref();
    started.on("message", ({ id, picture, error }: PaintedCar) => {
      const asked = waiting.get(id);
      waiting.delete(id);
      if (picture) asked?.resolve(picture);
      else asked?.reject(new Error(error));
      if (waiting.size === 0) rest = setTimeout(stop, IDLE_MS).unref();
    });
    const fail = (error: Error) => {
      if (painter === started) painter = undefined;
      for (const { reject } of waiting.values()) reject(error);
      waiting.clear();
    };
    started.on("error", fail);
    started.on("exit", () => {
      if (painter === started) fail(new Error("The painter of the cars has ended"));
    });
    return started;
  }

  function stop(): void {
    const last = painter;
    painter = undefined;
    void last?.terminate();
  }

  function paint(order: Omit<PaintOrder, "id">): Promise<Uint8Array> {
    clearTimeout(rest);
    painter ??= start();
    const id = ++lastId;
    painter.postMessage({ id, ...order } satisfies PaintOrder);
    return new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
  }

  return {
    async find(address) {
      const order = readCarAddress(address);
      if (!order) return undefined;
      const picture = pictures.get(address) ?? paint(order);
      // The one asked for last is dropped last.
      pictures.delete(address);
      pictures.set(address, picture);
      const [oldest] = pictures.keys();
      if (pictures.size > KEPT && oldest) pictures.delete(oldest);
      return picture.catch((error) => {
        pictures.delete(address);
        throw error;
      });
    },
  };
}
