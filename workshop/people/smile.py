"""How lips move. Those of a smile go outwards and back around the teeth, and only a little up: corners that are pulled up make a
wedge. The skin around them bends as evenly as it can, since whatever follows single vertices is a hard crease.
"""
import numpy as np
import scipy.sparse as sparse
from scipy.sparse.linalg import factorized

from human import smoothstep
from mesh import edges, normals


class Mouth:
    """Works in head coordinates, on the vertices before refining. lips: where the face turns into the mouth."""

    def __init__(self, head, quads, lips):
        self.head, self.lips, self.normals = head, lips, normals(head, quads)
        x, y, _ = head[lips].T
        corner = abs(x).argmax()
        self.side, self.along = np.sign(x), abs(x) / abs(x[corner])
        near_middle = y[self.along < 0.1]
        middle = (near_middle.min() + near_middle.max()) / 2
        self.upper = y > middle + (y[corner] - middle) * self.along**2

        x, y, z = abs(head[:, 0]), head[:, 1], head[:, 2]
        still = (z < 0.088) | (y > 0.106) | (y < 0.012) | ((x < 0.012) & (y > 0.078))
        still[lips] = True
        self.free = np.setdiff1d(np.unique(quads), np.flatnonzero(still))
        bending = stiffness(head, quads)[self.free]
        self.pull, self.settle = bending[:, lips], factorized(bending[:, self.free].tocsc())

    def move(self, out=0, up=0, back=0, lift=0, drop=0):
        """How far everything moves when the corners go out, up and back, and the middle of the upper lip up and that of the lower
        one down. All in metres."""
        towards_corner = self.along**2.2
        middle = np.where(self.upper, lift, -drop) * (1 - towards_corner)
        lips = np.stack([self.side * out * self.along**1.2, middle + up * towards_corner, -back * self.along**2], 1)
        moved = np.zeros_like(self.head)
        moved[self.lips] = lips
        moved[self.free] = -np.stack([self.settle(force) for force in (self.pull @ lips).T], 1)
        return moved

    def cheeks(self, up, out, fold):
        """They rise into two apples, and between these and the lips runs a soft fold from the nose down past the corners."""
        x, y, z = abs(self.head[:, 0]), self.head[:, 1], self.head[:, 2]
        front = smoothstep(z, 0.08, 0.10)
        apple = np.exp(-((x - 0.043) / 0.017) ** 2 - ((y - 0.083) / 0.016) ** 2) * front
        start, end = np.array([0.020, 0.078]), np.array([0.0385, 0.050])
        length = np.linalg.norm(end - start)
        way = (end - start) / length
        along = ((x - start[0]) * way[0] + (y - start[1]) * way[1]) / length
        beyond = (y - start[1]) * way[0] - (x - start[0]) * way[1] - 0.004 * np.sin(np.pi * np.clip(along, 0, 1))
        across = beyond / 0.007
        # Full beyond the line, hollow before it.
        fold = 1.65 * fold * across * np.exp(-across**2)
        fold *= smoothstep(along, -0.25, 0.2) * (1 - smoothstep(along, 0.7, 1.2)) * front
        return apple[:, None] * [0, up, 0] + (apple * out + fold)[:, None] * self.normals

    def smile(self, cheeks, **lips):
        up, out, fold = cheeks
        return self.move(**lips) + self.cheeks(up, out, fold)


def stiffness(vertices, quads):
    """What it takes to bend the surface: the matrix that thin sheets settle by."""
    ends = np.unique(np.sort(edges(quads), 1), axis=0)
    close = 1 / np.maximum(np.linalg.norm(vertices[ends[:, 0]] - vertices[ends[:, 1]], axis=1), 1e-4)
    links = sparse.coo_matrix((close, ends.T), [len(vertices)] * 2)
    links = (links + links.T).tocsr()
    total = np.asarray(links.sum(1)).ravel()
    bend = sparse.diags(total) - links
    return (bend @ sparse.diags(1 / np.maximum(total, 1e-9)) @ bend).tocsr()
