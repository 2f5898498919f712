"""Writes one mesh as a GLB file: without pictures, which the pages' policy would refuse, and always the same bytes."""
import json
import struct

import numpy as np


KINDS = {1: "SCALAR", 2: "VEC2", 3: "VEC3", 4: "VEC4", 16: "MAT4"}
COMPONENTS = {"float32": 5126, "uint32": 5125, "uint16": 5123, "uint8": 5121}


class Binary:
    """The file's numbers, and the two lists that say where they lie."""

    def __init__(self):
        self.views, self.accessors, self.data = [], [], b""

    def add(self, values, kind, bounds=False, share=False):
        """share: whole numbers that stand for 0 to 1."""
        values = np.ascontiguousarray(values, kind)
        self.views.append(dict(buffer=0, byteOffset=len(self.data), byteLength=values.nbytes))
        accessor = dict(bufferView=len(self.views) - 1, componentType=COMPONENTS[kind], count=len(values),
                        type=KINDS[values.shape[1]])
        if share:
            accessor["normalized"] = True
        if bounds:
            accessor.update(min=values.min(0).tolist(), max=values.max(0).tolist())
        self.accessors.append(accessor)
        self.data += values.tobytes() + b"\0" * (-values.nbytes % 4)
        return len(self.accessors) - 1

    def write(self, path, **scene):
        text = json.dumps(dict(asset=dict(version="2.0"), scene=0, **scene, bufferViews=self.views, accessors=self.accessors,
                               buffers=[dict(byteLength=len(self.data))]), separators=(",", ":")).encode()
        text += b" " * (-len(text) % 4)
        chunks = struct.pack("<I4s", len(text), b"JSON") + text + struct.pack("<I4s", len(self.data), b"BIN\0") + self.data
        path.write_bytes(struct.pack("<4sII", b"glTF", 2, 12 + len(chunks)) + chunks)


def write(path, name, triangles, vertices, normal, uvs):
    binary = Binary()
    attributes = dict(POSITION=binary.add(vertices, "float32", bounds=True), NORMAL=binary.add(normal, "float32"),
                      TEXCOORD_0=binary.add(uvs, "float32"))
    mesh = dict(name=name, primitives=[dict(attributes=attributes, indices=binary.add(triangles.reshape(-1, 1), "uint16"))])
    binary.write(path, scenes=[dict(nodes=[0])], nodes=[dict(name=name, mesh=0)], meshes=[mesh])


def write_skinned(path, joints, triangles, vertices, bones, weights, colours):
    """Joints are siblings that stand unturned at their places. Normals are left to whoever bends the skin."""
    binary = Binary()
    attributes = dict(
        POSITION=binary.add(vertices, "float32", bounds=True), JOINTS_0=binary.add(bones, "uint8"),
        WEIGHTS_0=binary.add(weights, "uint8", share=True),
        COLOR_0=binary.add(np.round(colours * 255), "uint8", share=True))
    inverse = np.tile(np.eye(4), (len(joints), 1, 1))
    inverse[:, 3, :3] = -np.array(list(joints.values()))              # column by column
    count = len(joints)
    nodes = [dict(name=name, translation=place.tolist()) for name, place in joints.items()]
    nodes += [dict(name="skin", mesh=0, skin=0), dict(name="hand", children=list(range(count + 1)))]
    indices = binary.add(triangles.reshape(-1, 1), "uint16" if len(vertices) < 65536 else "uint32")
    mesh = dict(name="hand", primitives=[dict(attributes=attributes, indices=indices)])
    skin = dict(inverseBindMatrices=binary.add(inverse.reshape(-1, 16), "float32"), joints=list(range(count)))
    binary.write(path, scenes=[dict(nodes=[count + 1])], nodes=nodes, meshes=[mesh], skins=[skin])
