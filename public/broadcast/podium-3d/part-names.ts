// How those who rework the figures later find their parts. Whatever is renamed or painted otherwise is silently left as it is.

export const OFFICIAL = "ceremony-official";
export const DRIVER = "ceremony-driver";
export const SKIN = "textured-adult-male-skin";
export const FITTED_CAP = "fitted-six-panel-cap";
export const FITTED_HAIR = "fitted-textured-male-hair";
export const BACK_NAME = "driver-name-back";
export const FRONT_NAME = "driver-name-front";
export const EYEBALL = "#c6c1b8";
/** In pixels. */
export const IRIS_SIZE = [128, 128] as const;
export const BROW_SIZE = [256, 64] as const;
