"""The writing hand of the champagne scene, made inside Blender: the drivers' own right hand, around a pen.

It is shaped and painted as it writes, and then laid flat by undoing the bends that the scene gives its joints. So the skin
comes out there just as it was shaped, where fingers modelled flat would fold and shrink.

Places are metres from the pen's point: x along the forearm, y up, z towards the viewer.
"""
import shutil
import sys
from pathlib import Path

import numpy as np
from scipy.spatial.transform import Rotation

sys.path.append(str(Path(__file__).parent))
import glb
from human import BODY, CHAMPAGNE_ASSETS, Human, smoothstep
from mesh import compact, neighbour_mean, normals, smooth, subdivide
from poses import axes, rotation, shortest_turn, unit
from skin import open_sky

# The scene's pen leans a little, and is as thick as a paint marker: it must be, beside such a bottle.
PEN, BARREL, BARREL_ENDS = unit((np.sin(0.08), np.cos(0.08), 0)), 0.00875, (0.0128, 0.156)

WRIST, POINTS, BACK = (0.1229, 0.0479, -0.0386), (-0.912, 0.357, -0.202), (0.402, 0.680, -0.613)
FOREARM = (1, 0, 0)
# The sleeve takes hold a little behind the wrist, and its cuff is that high and wide at its opening.
CUFF, OPENING = np.add(WRIST, (0.012, 0, 0)), (0.0245, 0.0232)
# Degrees: a finger bends at the knuckle, turns aside, and bends at its other two joints. The thumb's root turns freely.
FINGERS = {2: (62.1, -14.0, 5.0, 3.0), 3: (66.3, 2.0, 5.0, 3.0), 4: (41.1, 9.3, 67.1, 58.3), 5: (46.0, 14.0, 93.3, 29.6)}
THUMB = ((22.6, 14.0, -25.7), -4.1, -20.7)

# Millimetres from the last joint: where the nail begins and ends, its middle and half its width; and how far it looks
# aside from the hand's back, in degrees.
NAILS = {1: (16.6, 31.2, 1.5, 6.7, -65), 2: (13.2, 27.4, -0.5, 5.0, -10), 3: (13.0, 27.0, -0.8, 5.6, -4),
         4: (14.6, 27.6, 1.3, 4.8, -5), 5: (14.2, 20.8, 0.0, 4.2, -3)}
# Folds across the back of the middle and the last joint, in millimetres along the finger.
FOLDS = {1: (-4.6, -3.2, -1.9, -0.5, 1.0, 2.4, 3.7), 2: (-2.4, -1.2, 0.0, 1.2, 2.3)}

# What the scene does to the joints, in its own coordinates (hand-rig.ts).
BENDS = {2: (0.42, 1.25, 1.7), 3: (0.7, 1.65, 2.1), 4: (0.85, 1.8, 2.2), 5: (0.9, 1.85, 2.25)}
THUMB_PLACES = np.array([(0.02, 0.019, -0.019), (0.005, -0.01, -0.035), (-0.014, -0.05, -0.046), (-0.025, -0.068, -0.027)])
PINCH = np.array([0.012, 0.135, 0]) / 3.2
NAMES = {1: "thumb", 2: "index-finger", 3: "middle-finger", 4: "ring-finger", 5: "pinky-finger"}
JOINTS = ("phalanx-proximal", "phalanx-intermediate", "phalanx-distal", "tip")
THUMB_JOINTS = ("metacarpal", "phalanx-proximal", "phalanx-distal", "tip")

BONES = [(finger, k) for finger in range(1, 6) for k in range(3)]     # after forearm and hand
FINE = [(1, 1), (1, 2), (2, 1), (2, 2), (3, 1), (3, 2)]               # what the camera looks at


class Hand:
    """The body's right hand, fingers stretched, with the wrist as its origin."""

    def __init__(self):
        human = Human()
        body, _ = human.driver()
        wrist = human.joint(body, "wrist.R")
        self.joints = {finger: [human.joint(body, f"finger{finger}-{k}.R") - wrist for k in (1, 2, 3)] for finger in range(1, 6)}
        self.elbow = unit(human.joint(body, "lowerarm01.R") - wrist)
        self.back = unit(np.cross(self.joints[5][0] - self.joints[2][0], self.joints[3][0]))

        places = body - wrist
        near = (np.linalg.norm(places, axis=1) < 0.25) & (places @ self.elbow < 0.035)
        quads = human.faces["vertices"][human.faces["group"] == BODY]
        self.quads, used = compact(quads[near[quads].all(1)])
        self.places = places[used]

        def share(*starts):
            return human.bone_weights[used][:, [bone.startswith(starts) and ".R" in bone for bone in human.bones]].sum(1)

        fingers = [share(f"finger{finger}-{k + 1}.R") for finger, k in BONES]
        palm = share("wrist", "metacarpal")
        self.weights = np.stack([1 - palm - sum(fingers), palm, *fingers], 1)

        self.outwards = {}
        for finger, (_, last, end) in self.joints.items():
            along = unit(end - last)
            own = self.weights[:, 2 + BONES.index((finger, 2))] > 0.5
            self.joints[finger].append(end + along * (((self.places[own] - end) @ along).max() - 0.004))
            back = unit(self.back - along * (self.back @ along))
            self.outwards[finger] = rotation(along, NAILS[finger][4]) @ back

    def frame(self, finger, k):
        """Directions along a bone, across it and outwards."""
        along = unit(self.joints[finger][k + 1] - self.joints[finger][k])
        out = self.outwards[finger]
        out = unit(out - along * (out @ along))
        return np.stack([along, np.cross(along, out), out], 1)

    def bones(self):
        """One matrix a bone, for the hand that writes."""
        hand = about(np.zeros(3), axes(POINTS, BACK) @ axes(self.joints[3][0], self.back).T)
        hand[:3, 3] = WRIST
        forearm = hand.copy()
        forearm[:3, :3] = shortest_turn(hand[:3, :3] @ self.elbow, FOREARM) @ hand[:3, :3]
        matrices = [forearm, hand]
        for finger in range(1, 6):
            matrix = hand
            for k in range(3):
                across = np.cross(self.outwards[finger], self.joints[finger][k + 1] - self.joints[finger][k])
                if finger > 1:
                    knuckle, aside, *others = FINGERS[finger]
                    turn = rotation(across, (knuckle, *others)[k])
                    if k == 0:
                        turn = rotation(self.outwards[finger], aside) @ turn
                elif k == 0:
                    turn = Rotation.from_rotvec(THUMB[0], degrees=True).as_matrix()
                else:
                    turn = rotation(across, THUMB[k])
                matrix = matrix @ about(self.joints[finger][k], turn)
                matrices.append(matrix)
        return np.array(matrices)


def about(place, turn):
    matrix = np.eye(4)
    matrix[:3, :3], matrix[:3, 3] = turn, place - turn @ place
    return matrix


def bent(matrices, places, weights):
    """Blended as dual quaternions, by which joints keep their volume."""
    def times(a, b):
        real = a[:, 3:] * b[:, 3:] - (a[:, :3] * b[:, :3]).sum(1, keepdims=True)
        return np.c_[a[:, 3:] * b[:, :3] + b[:, 3:] * a[:, :3] + np.cross(a[:, :3], b[:, :3]), real]

    turns = Rotation.from_matrix(matrices[:, :3, :3]).as_quat()
    turns *= np.where(turns @ turns[1] < 0, -1, 1)[:, None]
    moves = times(np.c_[matrices[:, :3, 3], np.zeros(len(matrices))], turns) / 2
    turn, move = weights @ turns, weights @ moves
    size = np.linalg.norm(turn, axis=1, keepdims=True)
    turn, move = turn / size, move / size
    return Rotation.from_quat(turn).apply(places) + 2 * times(move, turn * [-1, -1, -1, 1])[:, :3]


class Skin:
    """The fine skin. Every vertex knows its place on the stretched hand, by which folds and colours are laid."""

    def __init__(self, hand):
        self.hand = hand
        quads, values = hand.quads, np.c_[bent(hand.bones(), hand.places, hand.weights), hand.places, hand.weights]
        random, self.noise = np.random.default_rng(7), {}
        for step, grains in enumerate((("patches",), ("blotches",), ("spots", "grain"))):
            finer, quads, _ = subdivide(quads, len(values), np.zeros((len(quads), 4, 2)))
            values = finer @ values
            mean = neighbour_mean(quads, len(values))
            self.noise = {name: finer @ grain for name, grain in self.noise.items()}
            for grain, passes in zip(grains, (8, 1)):
                field = smooth(random.standard_normal(len(values)), mean, passes)
                self.noise[grain] = field / field.std()
            if step == 1:
                shade = smooth(1 - light(values[:, :3], quads), mean, 1)
        self.shade = finer @ shade
        self.quads, self.mean = quads, mean
        self.places, self.rest, self.weights = values[:, :3], values[:, 3:6], values[:, 6:]
        self.looks = unit_rows(normals(self.rest, quads))
        self.on_nail = np.full(len(values), -9.0)                # millimetres to the nail's edge, positive on the nail
        self.on_moon = np.full(len(values), -1.0)                # positive on the pale half moon at its root
        self.to_tip = np.full(len(values), 9.0)                  # millimetres to its free end
        self.fold = np.zeros(len(values))
        for finger in range(1, 6):
            self.lay_nail(finger)
            for k in (1, 2) if finger > 1 else (2,):
                self.lay_folds(finger, k)

    def owned(self, finger, k):
        return self.weights[:, 2 + BONES.index((finger, k))]

    def on_bone(self, finger, k):
        """Millimetres from the joint: along the bone, across and outwards; and how far the skin looks outwards."""
        frame = self.hand.frame(finger, k)
        return *((self.rest - self.hand.joints[finger][k]) @ frame * 1000).T, self.looks @ frame[:, 2]

    def lay_nail(self, finger):
        begin, end, middle, half, _ = NAILS[finger]
        along, across, _, outwards = self.on_bone(finger, 2)
        across = (across - middle) / half
        up = (along - begin) / (end - begin)
        root = 0.30 * (1 - np.sqrt(np.clip(1 - across**2, 0, 1)))
        tip = (1 - 0.16 * across**2 - up) * (end - begin)
        edge = np.stack([(1 - abs(across)) * half, (up - root) * (end - begin), tip])
        edge = -np.log(np.exp(-1.6 * np.clip(edge, -6, 6)).sum(0)) / 1.6              # a smallest value without corners
        own = (self.owned(finger, 2) > 0.5) & (outwards > 0.2)
        self.on_nail[own], self.on_moon[own], self.to_tip[own] = edge[own], 0.26 - 0.10 * across[own] ** 2 - up[own], tip[own]

    def lay_folds(self, finger, k):
        along, across, _, outwards = self.on_bone(finger, k)
        along = along + 0.035 * across**2 * (1 if k == 1 else -0.6)
        near = np.exp(-(across / 6.5) ** 4) * smoothstep(outwards, 0.25, 0.7)
        for i, place in enumerate(FOLDS[k]):
            wave = 0.3 * np.sin(0.6 * across + 2.1 * i + finger) + 0.12 * np.sin(1.6 * across + i)
            self.fold += near * np.exp(-((along - place - wave) / 0.42) ** 2) * (0.6 + 0.4 * np.sin(1.7 * i + finger))

    def shape(self):
        """Nails lie in a bed with a rim, folds are furrows, and skin gives way to cuff and barrel."""
        edge = self.on_nail
        out = 0.22 * smoothstep(edge, 0, 0.5) - 0.22 * np.exp(-(edge / 0.3) ** 2) + 0.16 * np.exp(-((edge + 0.8) / 0.5) ** 2)
        out = out - 0.13 * self.fold + 0.012 * self.noise["spots"] * (edge < -0.3)
        self.places = self.places + unit_rows(normals(self.places, self.quads)) * out[:, None] / 1000
        inside = smoothstep(self.places[:, 0] - CUFF[0], -0.023, -0.014)
        across = self.places[:, 1:] - CUFF[1:]
        reach = np.linalg.norm(across / OPENING, axis=1)
        self.places[:, 1:] += across * (inside * (1 / np.maximum(reach, 1) - 1))[:, None]
        self.pressed = np.zeros(len(self.places))
        for _ in range(3):
            up = self.places @ PEN
            away = self.places - np.outer(up, PEN)
            distance = np.linalg.norm(away, axis=1)
            inside = np.clip(BARREL + 0.00005 - distance, 0, None) * (up > BARREL_ENDS[0]) * (up < BARREL_ENDS[1])
            push = np.maximum(inside, smooth(inside, self.mean, 8))
            self.places = self.places + away / distance[:, None] * push[:, None]
            self.pressed += push

    def paint(self):
        """Red, green and blue, and how much of a nail it is. Layers darken each colour by its own share."""
        colour = np.tile([0.80, 0.625, 0.525], (len(self.places), 1))

        def darken(amount, *rgb):
            nonlocal colour
            colour = colour * (1 - np.asarray(amount)[..., None] * np.array(rgb))

        noise = self.noise
        inner = smoothstep(-self.looks @ self.hand.back, -0.1, 0.7)
        darken(-0.05 * inner, 1, 0.9, 0.8)
        # Blood shows where skin is thin over a joint, and in the fingertips.
        for finger in range(1, 6):
            for k in range(3):
                along, across, _, outwards = self.on_bone(finger, k)
                if finger > 1 or k:
                    joint = np.exp(-(along / (6.5 if k else 9)) ** 2 - (across / 8) ** 2) * smoothstep(outwards, 0, 0.8)
                    darken(0.11 * joint * (1 + 0.2 * noise["blotches"]), 0.35, 1, 0.95)
                if k == 2:
                    darken(0.13 * smoothstep(along, 8, 24) * self.owned(finger, 2), 0.1, 1, 0.8)
        darken(0.020 * noise["patches"] + 0.022 * noise["blotches"], -0.3, 1.1, 1)
        darken(0.014 * noise["spots"] + 0.012 * noise["grain"], 0.7, 1, 1)
        darken(0.11 * np.clip(self.fold, 0, 1), 0.7, 0.95, 1)
        darken(-0.10 * smoothstep(self.pressed * 1000, 0.05, 0.5), 0.5, 1, 1)

        edge, grown = self.on_nail, 1 - smoothstep(self.to_tip, 0.7, 1.2)
        nail = smoothstep(edge, -0.12, 0.2)
        plate = np.array([0.82, 0.605, 0.535]) * (1 + 0.012 * noise["blotches"])[:, None]
        moon = smoothstep(self.on_moon, -0.04, 0.05)
        plate = plate + moon[:, None] * [0.03, 0.065, 0.065] + grown[:, None] * [0.05, 0.15, 0.15]
        colour = colour * (1 - nail[:, None]) + plate * nail[:, None]
        darken((0.34 - 0.2 * grown) * np.exp(-((edge + 0.05) / 0.28) ** 2), 0.6, 0.95, 1)
        darken(0.12 * np.exp(-((edge + 0.9) / 0.7) ** 2), 0.1, 1, 0.9)

        # The shade that the scene's light leaves out, reddish, since skin lets light through.
        darken(0.80 * smoothstep(self.shade, 0.12, 0.95), 0.74, 0.95, 1)
        return np.c_[np.clip(colour, 0, 1) ** 2.2, nail]

    def triangles(self):
        """Small ones where the camera looks, larger ones elsewhere. A large one takes in the corners of its small neighbours."""
        steps = [self.quads]
        while len(steps) < 3:
            steps.insert(0, steps[0].reshape(-1, 4, 4)[:, :, 0])
        middles = {frozenset((quad[k], quad[(k + 1) % 4])): small[k, 1]
                   for large, finer in zip(steps, steps[1:]) for quad, small in zip(large.tolist(), finer.reshape(-1, 4, 4))
                   for k in range(4)}
        seen = self.weights[:, [2 + BONES.index(bone) for bone in FINE]].sum(1) > 0.5
        widest = np.where(seen, np.where(abs(self.on_nail) < 0.7, 0.7, 1.5), 4.0) / 1000

        kept, large = [], np.ones(len(steps[0]), bool)
        for quads in steps:
            sides = np.linalg.norm(self.places[quads] - self.places[np.roll(quads, 1, 1)], axis=2).mean(1)
            split = large & (sides > widest[quads].min(1)) & (quads is not steps[-1])
            kept.append(np.flatnonzero(large & ~split))
            large = np.repeat(split, 4)
        used = np.zeros(len(self.places), bool)
        for quads, chosen in zip(steps, kept):
            used[quads[chosen]] = True

        def side(a, b):
            middle = middles.get(frozenset((a, b)))
            return [a] if middle is None or not used[middle] else side(a, middle) + side(middle, b)

        triangles = []
        for step, chosen in enumerate(kept):
            for number in chosen:
                a, b, c, d = steps[step][number].tolist()
                rim = side(a, b) + side(b, c) + side(c, d) + side(d, a)
                if len(rim) == 4:
                    triangles += [(a, b, c), (a, c, d)]
                else:
                    centre = steps[step + 1][4 * number, 2]
                    triangles += [(centre, one, other) for one, other in zip(rim, rim[1:] + rim[:1])]
        return np.array(triangles)


def unit_rows(vectors):
    return vectors / np.linalg.norm(vectors, axis=1, keepdims=True)


def light(places, quads):
    """The barrel takes light too, or the fingertips would seem to float beside it."""
    turn = np.linspace(0, 2 * np.pi, 25)[:-1]
    side = unit(np.cross(PEN, (0, 0, 1)))
    ring = BARREL * 0.98 * (np.outer(np.cos(turn), side) + np.outer(np.sin(turn), np.cross(PEN, side)))
    barrel = np.concatenate([ring + end * PEN for end in BARREL_ENDS])
    k = np.arange(24)
    wall = np.stack([k, (k + 1) % 24, (k + 1) % 24 + 24, k + 24], 1) + len(places)
    return open_sky(np.concatenate([places, barrel]), np.concatenate([quads, wall]))[:len(places)]


def laid_flat(hand, places, weights):
    """The skeleton at rest, and where the vertices lie on it, in the coordinates of the scene's model."""
    turned = np.array([[0, 1.0, 0], [1, 0, 0], [0, 0, -1]])                            # from the pen's coordinates
    posed = bent_joints(hand)
    # The scene puts the middle between the tips of thumb and index finger on its place at the pen.
    pinch = THUMB_PLACES[3] - turned @ (posed[1][3] - PINCH)
    model = {finger: [pinch + turned @ (place - PINCH) for place in chain] for finger, chain in posed.items()}
    model[1], model[2][3] = list(THUMB_PLACES), 2 * pinch - THUMB_PLACES[3]
    joints = {"wrist": pinch + turned @ (CUFF - PINCH)}
    joints.update({f"thumb-{name}": place for name, place in zip(THUMB_JOINTS, THUMB_PLACES)})

    straight = [np.eye(4)] * 5                                                         # forearm, hand and thumb stay
    for finger, bends in BENDS.items():
        place = model[finger][0]
        for k, bend in enumerate(bends):
            joints[f"{NAMES[finger]}-{JOINTS[k]}"] = place
            turn = rotation((0, 0, 1), -np.degrees(bend))
            matrix = np.eye(4)
            matrix[:3, :3], matrix[:3, 3] = turn, model[finger][k] - turn @ place
            straight.append(matrix)
            place = place + turn.T @ (model[finger][k + 1] - model[finger][k])
        joints[f"{NAMES[finger]}-tip"] = place
    blended = np.tensordot(weights, np.array(straight), 1)
    written = pinch + (places - PINCH) @ turned.T
    return joints, np.linalg.solve(blended[:, :3, :3], (written - blended[:, :3, 3])[..., None])[..., 0]


def bent_joints(hand):
    matrices = hand.bones()
    return {finger: [(matrices[2 + 3 * (finger - 1) + min(k, 2)] @ np.append(place, 1))[:3] for k, place in enumerate(chain)]
            for finger, chain in hand.joints.items()}


def main():
    hand = Hand()
    skin = Skin(hand)
    skin.shape()
    colours = skin.paint()
    triangles, used = compact(skin.triangles())
    places, colours, weights = skin.places[used], colours[used], skin.weights[used]

    # Four bones a vertex, in steps of 1/255: the flat hand is worked out for just what the file says.
    strongest = np.argsort(-weights, 1, kind="stable")[:, :4]
    share = np.take_along_axis(weights, strongest, 1)
    share = np.floor(share / share.sum(1, keepdims=True) * 255)
    share[:, 0] += 255 - share.sum(1)
    weights = np.zeros_like(weights)
    np.put_along_axis(weights, strongest, share / 255, 1)
    joints, flat = laid_flat(hand, places, weights)

    names = list(joints)
    of_bone = [0, 0] + [names.index(f"{NAMES[finger]}-{(THUMB_JOINTS if finger == 1 else JOINTS)[k]}") for finger, k in BONES]
    glb.write_skinned(CHAMPAGNE_ASSETS / "right-hand.glb", joints, triangles, flat, np.array(of_bone)[strongest], share, colours)
    shutil.copy(Path(__file__).with_name("LICENSE-human-model.txt"), CHAMPAGNE_ASSETS)
    print(f"right hand: {len(triangles)} triangles, {len(flat)} vertices")


if __name__ == "__main__":
    main()
