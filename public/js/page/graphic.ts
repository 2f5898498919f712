// What a graphic is to the region's page, which holds each one in a frame of its own, and what the two say to each other.

export interface Graphic {
  /** Inserted into the frame's body before the graphic's script runs. */
  markup: string;
  /** Style sheets beside the shared ones, by their served addresses, such as "/css/tower.css". */
  styles: readonly string[];
}

export const REGION_VISIBILITY = "tarvel:region-visibility";

/** To the graphic: how its region shows it now. */
export interface RegionVisibility {
  /** The region shows the graphic now. */
  visible: boolean;
  /** A sequence that takes the whole picture, or another graphic, has the region: this one's time stands still. */
  suspended: boolean;
  /** The graphic is worth drawing. */
  active: boolean;
}

/** From a graphic whose height changes while it shows. */
export const GRAPHIC_HEIGHT = "tarvel:graphic-height";
