"""The road as a curve over the ground. It comes out of the depth, turns, and leaves the picture on the right."""
import math

import numpy as np

# Metres to the right of the camera and away from it, from where the cars go to where they come from.
BENDS = [(34, 9), (20, 17.5), (4.6, 27.5), (-3.2, 34.5), (-8.6, 43.5), (-9.4, 54), (-5.6, 65.5), (1.5, 77), (10, 91),
         (19, 108), (27, 128), (33, 150), (36, 175)]
HALF_WIDTH = 5.6


class Road:
    def __init__(self):
        points = []
        for i in range(1, len(BENDS) - 2):
            a, b, c, d = (np.array(p, float) for p in BENDS[i - 1:i + 3])
            for t in np.linspace(0, 1, 40, endpoint=False):
                points.append(.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t**2
                                    + (3 * b - a - 3 * c + d) * t**3))
        self.points = np.array(points)
        steps = np.hypot(*np.diff(self.points, axis=0).T)
        along = np.concatenate([[0], np.cumsum(steps)])
        first = np.argmin(np.hypot(*(self.points - BENDS[2]).T))
        self.along = along - along[first]

    def at(self, behind):
        """Behind where the first car is."""
        return np.array([np.interp(behind, self.along, self.points[:, axis]) for axis in (0, 1)])

    def heading(self, behind):
        x, y = self.at(behind - .8) - self.at(behind + .8)
        return math.atan2(y, x)

    def place(self, behind, aside):
        angle = self.heading(behind)
        x, y = self.at(behind)
        return (x - math.sin(angle) * aside, y + math.cos(angle) * aside, 0)

    def strip(self, inner, outer, start=None, end=None, step=.5):
        """Pairs of points along the road, from `inner` to `outer` metres left of its middle."""
        start = self.along[0] if start is None else start
        end = self.along[-1] if end is None else end
        return [(self.place(s, inner), self.place(s, outer), s) for s in np.arange(start, end, step)]
