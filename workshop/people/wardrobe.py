"""Clothes that the package brings: they fit every build of the body and bend with it."""
import json

import numpy as np

from human import PACKAGE, read_quads


class Garment:
    def __init__(self, human, body, scale, name):
        made = json.loads((PACKAGE / f"public/data/proxies/{name}.json").read_text())
        meta, quads = made["metadata"], read_quads(made["faces"])
        near, share = np.array(meta["ref_vIdxs"]), np.array(meta["weights"])
        self.vertices = np.einsum("nk,nkd->nd", share, body[near]) + np.array(meta["offsets"]) * scale
        self.weights = np.einsum("nk,nkb->nb", share, human.bone_weights[near])
        self.quads = quads["vertices"]
        self.uvs = np.array(made["uvs"][0]).reshape(-1, 2)[quads["uvs"]]
