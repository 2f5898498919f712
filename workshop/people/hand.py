"""The writing hand of the champagne scene: the generic hand of the WebXR input profiles, with four times the triangles,
since the camera comes so near that the fingers would show corners."""
import json
import shutil
import struct

import numpy as np

import glb
from human import CHAMPAGNE_ASSETS, PACKAGE

SOURCE = PACKAGE.parent / "@webxr-input-profiles/assets/dist/profiles/generic-hand/right.glb"
COMPONENTS = {5121: np.uint8, 5123: np.uint16, 5125: np.uint32, 5126: np.float32}
WIDTHS = {"SCALAR": 1, "VEC2": 2, "VEC3": 3, "VEC4": 4, "MAT4": 16}


def read(path):
    raw = path.read_bytes()
    length, = struct.unpack_from("<I", raw, 12)
    scene, data = json.loads(raw[20:20 + length]), raw[28 + length:]

    def values(number):
        accessor = scene["accessors"][number]
        view = scene["bufferViews"][accessor["bufferView"]]
        start = view.get("byteOffset", 0) + accessor.get("byteOffset", 0)
        width = WIDTHS[accessor["type"]]
        return np.frombuffer(data, COMPONENTS[accessor["componentType"]], accessor["count"] * width, start).reshape(-1, width)

    return scene, values


def rounder(triangles, welded, values):
    """One step of Loop subdivision over vertices that count as one where they share a place; values: one row each."""
    corners = welded[triangles]
    sides = np.concatenate([corners[:, [0, 1]], corners[:, [1, 2]], corners[:, [2, 0]]])
    across = np.concatenate([corners[:, 2], corners[:, 0], corners[:, 1]])
    unique, edge = np.unique(np.sort(sides, 1), axis=0, return_inverse=True)
    edge = edge.reshape(3, -1)
    count = len(values)
    uses = np.bincount(edge.ravel(), minlength=len(unique))
    opposite = np.zeros((len(unique), values.shape[1]))
    np.add.at(opposite, edge.ravel(), values[across])
    ends = values[unique].sum(1)
    inner = (uses == 2)[:, None]
    midpoints = np.where(inner, 0.375 * ends + 0.125 * opposite, 0.5 * ends)

    valence = np.bincount(unique.ravel(), minlength=count)
    around = np.zeros_like(values)
    np.add.at(around, unique[:, 0], values[unique[:, 1]])
    np.add.at(around, unique[:, 1], values[unique[:, 0]])
    share = np.where(valence == 3, 3 / 16, 3 / (8 * np.maximum(valence, 1)))[:, None]
    moved = values * (1 - valence[:, None] * share) + around * share
    border = np.unique(unique[uses == 1])
    moved[border] = values[border]                       # the wrist's open edge keeps its place under the sleeve

    a, b, c = corners.T
    ab, bc, ca = edge + count
    finer = np.concatenate([np.stack(corner, 1) for corner in ((a, ab, ca), (ab, b, bc), (ca, bc, c), (ab, bc, ca))])
    return finer, np.concatenate([moved, midpoints])


def main():
    scene, values = read(SOURCE)
    primitive = scene["meshes"][0]["primitives"][0]
    place, joints, weights = (values(primitive["attributes"][name]) for name in ("POSITION", "JOINTS_0", "WEIGHTS_0"))
    _, first, welded = np.unique(place.round(6), axis=0, return_index=True, return_inverse=True)
    bones = np.zeros((len(place), len(scene["skins"][0]["joints"])))
    np.add.at(bones, (np.arange(len(place))[:, None], joints), weights)
    triangles, rows = rounder(values(primitive["indices"]).reshape(-1, 3), welded.ravel(),
                              np.concatenate([place, bones], 1)[first])

    place, bones = rows[:, :3], rows[:, 3:]
    strongest = np.argsort(-bones, 1, kind="stable")[:, :4]
    share = np.take_along_axis(bones, strongest, 1)
    glb.write_skinned(CHAMPAGNE_ASSETS / "right-hand.glb", scene, values(scene["skins"][0]["inverseBindMatrices"]), triangles,
                      place, strongest, share / share.sum(1, keepdims=True))
    shutil.copy(PACKAGE.parent / "@webxr-input-profiles/assets/LICENSE.md", CHAMPAGNE_ASSETS / "LICENSE-right-hand.txt")
    print(f"right hand: {len(triangles)} triangles")


if __name__ == "__main__":
    main()
