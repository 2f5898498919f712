"""Last touches on a settled suit, where the cloth lies so close that it shows muscles instead of folds."""
import numpy as np

from human import bump, smoothstep
from mesh import neighbour_mean, normals, smooth

NECK = np.array([0, 0.043])             # the axis around which the scenes put their collar


def finished(cloth, quads, cut, head_y):
    """cut: where each vertex lies on the unposed body; head_y: height of the head's origin in this pose."""
    mean = neighbour_mean(quads, len(cloth))
    x, y, _ = cut.T
    shoulders = smoothstep(abs(x), 0.10, 0.17) * (1 - smoothstep(abs(x), 0.27, 0.36)) * smoothstep(y, 1.28, 1.36)
    softer = smooth(cloth, mean, 60)
    cloth = cloth + shoulders[:, None] * (softer - cloth)
    return under_collar(cloth + normals(cloth, quads) * pulled_folds(cut)[:, None], cut, head_y, mean)


def pulled_folds(cut):
    """Folds that run from the armpits over the back, and rolls above the belt: wide enough to outlast the smoothing
    that the scenes do."""
    x, y, z = cut.T
    back = smoothstep(-z, -0.01, 0.05) * (1 - smoothstep(abs(x), 0.20, 0.26))
    inward, up = 0.175 - abs(x), y - 1.33
    away, angle = np.hypot(inward, up), np.arctan2(up, inward)
    uneven = np.where(x > 0, 0.4, 1.7) + 1.2 * np.sin(23 * x + 9 * y)
    drag = 0.0050 * np.sin(7 * angle + uneven) * bump(away, 0.105, 0.060)
    rolls = 0.0045 * np.sin(2 * np.pi * (y - 1.05) / 0.060 + 2 * np.sin(8 * x + 1)) * bump(y, 1.14, 0.07)
    return back * (drag + rolls)


def under_collar(cloth, cut, head_y, mean):
    """Lays the cloth around the neck against the collar, which then grows out of it instead of floating before it."""
    # The scenes draw this zone a little closer afterwards, hence a few millimetres more than the collar has.
    from_neck, radius = cloth[:, [0, 2]] - NECK, np.linalg.norm(cloth[:, [0, 2]] - NECK, axis=1)
    height = cloth[:, 1] - head_y
    room = np.interp(height, [-0.052, -0.010, 0.010], [0.0800, 0.0640, 0.0600])
    # Down the chest it runs out so softly that nobody sees where it begins.
    here = smoothstep(cut[:, 1], 1.33, 1.50) * (1 - smoothstep(abs(cut[:, 0]), 0.075, 0.19))
    edge = smoothstep(height, -0.040, -0.018)              # only the very edge is also drawn in
    wanted = np.maximum(radius, room) * (1 - edge) + room * edge
    raised = cloth.copy()
    raised[:, [0, 2]] = NECK + from_neck * (1 + here * (wanted / np.maximum(radius, 1e-6) - 1))[:, None]
    soft = smoothstep(cut[:, 1], 1.36, 1.42) * (1 - smoothstep(cut[:, 1], 1.50, 1.535)) * (1 - smoothstep(abs(cut[:, 0]), 0.14, 0.19))
    return raised + soft[:, None] * (smooth(raised, mean, 25) - raised)


def shirt_over_collar(suit):
    """Brings the official's shirt before the collar that the scenes add, so that shirt and tie are printed on cloth."""
    out = suit[:, [0, 2]] - NECK
    radius = np.linalg.norm(out, axis=1)
    room = np.interp(suit[:, 1], [1.47, 1.51, 1.56], [0.060, 0.0825, 0.0725]) + 0.2 * (radius - 0.06)
    front = smoothstep(suit[:, 2], 0.06, 0.09) * smoothstep(suit[:, 1], 1.46, 1.50)
    suit = suit.copy()
    suit[:, [0, 2]] = NECK + out * (1 + front * (np.maximum(room / radius, 1) - 1))[:, None]
    return suit
