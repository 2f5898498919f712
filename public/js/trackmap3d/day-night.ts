// Materials between night and day. They are made as they look at night, and each notes here how it differs by day.
import { Color, type Material } from "three";
import { mix } from "../scene/numbers";

export interface DayNight {
  /** The colour by day is that of the night times these factors; one alone stands for all three. */
  dayTint<Made extends Material & { color: Color }>(material: Made, r: number, g?: number, b?: number): Made;
  /** Another property, and its value by day. A colour goes out. */
  dayValue<Made extends Material>(material: Made, key: keyof Made & string, day?: number): Made;
  /** From 0 at night to 1 by day. */
  setDaylight(day: number): void;
}

export function createDayNight(): DayNight {
  const changes: ((day: number) => void)[] = [];
  const black = new Color(0);
  return {
    dayTint(material, r, g = r, b = r) {
      const night = material.color.clone();
      const bright = new Color(night.r * r, night.g * g, night.b * b);
      changes.push((day) => material.color.lerpColors(night, bright, day));
      return material;
    },
    dayValue(material, key, byDay = 0) {
      const value = material[key];
      if (value instanceof Color) {
        const night = value.clone();
        changes.push((day) => value.lerpColors(night, black, day));
      } else {
        const night = Number(value);
        changes.push((day) => Object.assign(material, { [key]: mix(night, byDay, day) }));
      }
      return material;
    },
    setDaylight(day) {
      for (const change of changes) change(day);
    },
  };
}
