// How those who rework the figures later find their parts. Whatever is renamed here is silently left as it is.

export const OFFICIAL = "ceremony-official";
export const DRIVER = "ceremony-driver";
export const SKIN = "textured-adult-male-skin";
export const FITTED_CAP = "fitted-six-panel-cap";
export const FITTED_HAIR = "fitted-textured-male-hair";
export const BACK_NAME = "driver-name-back";
export const FRONT_NAME = "driver-name-front";
