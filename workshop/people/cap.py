"""The podium cap: six panels, a curved visor with a thickness, an opening with a strap at the back, and the grey
picture of its weave and stitching that the scenes lay over the team's colours.

Angles run around the head from the front, positive towards +x. Places are head coordinates.
"""
import numpy as np
from PIL import Image
from scipy.ndimage import gaussian_filter

import glb
from human import CINEMATIC_ASSETS, bump, smoothstep
from mesh import normals

RAISED = 0.009                  # the scenes lift the cap by this much
MIDDLE = 0.047                  # depth of its vertical axis
TOP = 0.2475
VISOR_HALF = np.radians(66)     # where the visor ends on both sides
VISOR_LENGTH = 0.071
THICKNESS = 0.0028
OPENING_HALF, OPENING_TOP = np.radians(33), 0.044

# Places on the picture, measured from its top left corner. The scenes paint the underside of the visor and the logo
# by the same figures.
UNDERSIDE = (0.11, 0.19, 0.46, 0.50)
UPPER_SIDE = (0.54, 0.19, 0.89, 0.50)
CROWN_RIM, CROWN_TOP, FRONT = 0.992, 0.722, 0.499
FRONT_DENSITY = 0.27            # the front gets more of the picture than the back, so that the logo stays 9 cm wide
PLAIN = (0.60, 0.08)            # strap, button and piping take their colour here
SIZE = 1024


def rim_height(angle):
    """The lower edge: high over the brows, low at the ears, a little higher again at the nape."""
    turn = abs(angle) / np.pi
    return 0.1700 - 0.0210 * smoothstep(turn, 0.0, 0.42) - 0.0035 * smoothstep(turn, 0.5, 1.0)


def rim_radius(angle):
    deep = np.where(np.cos(angle) > 0, 0.1130, 0.0985)
    return 1 / np.hypot(np.sin(angle) / 0.0815, np.cos(angle) / deep)


def crown(angle, up):
    """A point of the crown; up runs from the rim (0) to the button (1)."""
    front = smoothstep(np.cos(angle), -0.2, 1)
    round_ = 2.0 + 0.75 * front                          # the stiff front panels stand up before they turn over
    rise = up * np.pi / 2
    out, high = np.cos(rise) ** (2 / round_), np.sin(rise) ** (2 / round_)
    seam = abs((angle / (np.pi / 3) + 0.5) % 1 - 0.5)    # 0 on the seam between two panels
    puffed = 0.0016 * (1 - np.exp(-(seam / 0.055) ** 2)) * np.sin(rise * 0.9 + 0.15)
    radius = rim_radius(angle) * out + puffed
    low = rim_height(angle)
    return np.stack([radius * np.sin(angle), low + (TOP - low) * high + 0.4 * puffed, MIDDLE + radius * np.cos(angle)], -1)


def visor(across, out):
    """Across from -1 to 1, out from the crown (0) to the edge (1)."""
    angle = across * VISOR_HALF
    start = crown(angle, np.zeros_like(across))
    length = VISOR_LENGTH * np.maximum(1 - abs(across) ** 2.5, 0) ** 0.62 * out
    x = start[..., 0] * (1 + 0.10 * out * (1 - abs(across) ** 3))
    # Bent over a can, as every driver does it: the further out, the rounder.
    y = start[..., 1] - 0.20 * length - 1.5 * x**2 * out * (1 - across**4)
    return np.stack([x, y, start[..., 2] + length], -1)


class Pieces:
    def __init__(self):
        self.points, self.uvs, self.faces, self.count = [], [], [], 0

    def grid(self, points, uvs, keep=None, flip=False):
        rows, columns = points.shape[:2]
        number = np.arange(rows * columns).reshape(rows, columns) + self.count
        quads = np.stack([number[:-1, :-1], number[:-1, 1:], number[1:, 1:], number[1:, :-1]], -1)
        quads = quads.reshape(-1, 4) if keep is None else quads[keep]
        self.faces.append(quads[:, ::-1] if flip else quads)
        self.points.append(points.reshape(-1, 3))
        self.uvs.append(np.broadcast_to(uvs, (*points.shape[:2], 2)).reshape(-1, 2))
        self.count += rows * columns

    def tube(self, line, radius, sides=6):
        """A round cord along a line, for edges."""
        along = np.gradient(line, axis=0)
        along /= np.linalg.norm(along, axis=1, keepdims=True)
        side = np.cross(along, [0.0, 1.0, 0.01])
        side /= np.linalg.norm(side, axis=1, keepdims=True)
        turn = np.linspace(0, 2 * np.pi, sides + 1)[None, :, None]
        ring = line[:, None] + radius * (np.cos(turn) * side[:, None] + np.sin(turn) * np.cross(side, along)[:, None])
        self.grid(ring, PLAIN)


def build():
    pieces = Pieces()
    angles, ups = np.meshgrid(np.linspace(-np.pi, np.pi, 169), np.linspace(0, 1, 27) ** 0.9)
    cloth = crown(angles, ups)
    # At the back the panels leave a half-moon open.
    from_back = np.pi - abs(angles)
    arch = rim_height(angles) + OPENING_TOP * np.sqrt(np.maximum(1 - (from_back / OPENING_HALF) ** 2, 0))
    inside = (from_back < OPENING_HALF) & (cloth[..., 1] < arch)
    raised = np.where(inside, np.clip((arch - rim_height(angles)) / (TOP - rim_height(angles)), 0, 1), ups)
    lifted = crown(angles, np.where(inside, np.arcsin(np.clip(raised, 0, 1)) / (np.pi / 2), ups))
    hole = inside[:-1, :-1] & inside[:-1, 1:] & inside[1:, :-1] & inside[1:, 1:]
    pieces.grid(lifted, np.stack([around_u(angles), CROWN_RIM + (CROWN_TOP - CROWN_RIM) * ups], -1), ~hole)

    edge = np.linspace(-OPENING_HALF, OPENING_HALF, 41)
    height = OPENING_TOP * np.sqrt(np.maximum(1 - (edge / OPENING_HALF) ** 2, 0))
    behind = np.pi + edge
    behind = np.where(behind > np.pi, behind - 2 * np.pi, behind)
    up = np.arcsin(np.clip(height / (TOP - rim_height(behind)), 0, 1)) / (np.pi / 2)
    pieces.tube(crown(behind, up), 0.0013)
    strap, band = np.meshgrid(np.linspace(-1.12, 1.12, 41) * OPENING_HALF, np.linspace(0, 1, 3))
    strap = crown(np.where(strap > 0, np.pi - strap, -np.pi - strap), 0 * strap)
    strap = strap + np.stack([0 * band, 0.014 * band + 0.0015, -0.0012 - 0 * band], -1)
    pieces.grid(strap, PLAIN, flip=True)
    pieces.tube(crown(np.linspace(-np.pi, np.pi, 121), np.zeros(121)), 0.0011)

    across, out = np.meshgrid(np.linspace(-1, 1, 65), np.linspace(0, 1, 15))
    top = visor(across, out)
    under = top - [0, THICKNESS, 0]
    pieces.grid(top, on_visor(UPPER_SIDE, across, out), flip=True)
    pieces.grid(under, on_visor(UNDERSIDE, across, out))
    rim = np.stack([top[-1], top[-1] + [0, -THICKNESS / 2, 0.0008], under[-1]])
    pieces.grid(rim, PLAIN, flip=True)

    turn, down = np.meshgrid(np.linspace(0, 2 * np.pi, 17), np.linspace(0, np.pi / 2, 6))
    button = np.stack([0.0075 * np.sin(down) * np.sin(turn), TOP - 0.0008 + 0.0042 * np.cos(down),
                       MIDDLE + 0.0075 * np.sin(down) * np.cos(turn)], -1)
    pieces.grid(button, PLAIN, flip=True)
    return np.concatenate(pieces.points), np.concatenate(pieces.uvs), np.concatenate(pieces.faces)


def around_u(angle):
    return FRONT + (angle + FRONT_DENSITY * np.sin(angle)) / (2 * np.pi)


def on_visor(place, across, out):
    left, top, right, bottom = place
    return np.stack([left + (right - left) * (0.5 + 0.495 * across), top + (bottom - top) * (0.01 + 0.98 * out)], -1)


def detail():
    """Grey where the cloth is even, darker in seams and between threads, lighter on threads."""
    random = np.random.default_rng(11)
    x, y = np.meshgrid((np.arange(SIZE) + 0.5) / SIZE, (np.arange(SIZE) + 0.5) / SIZE)
    # Twill: fine diagonal ribs, never quite even.
    cloth = gaussian_filter(random.standard_normal((SIZE, SIZE)), 0.8, mode="wrap")
    worn = gaussian_filter(random.standard_normal((SIZE, SIZE)), 14, mode="wrap")
    grey = 0.5 + 0.035 * np.sin((x + y) * SIZE * np.pi / 2.5) + 0.05 * cloth + 0.30 * worn

    def stitch(distance, along, pitch=0.0075):
        """A row of threads: distance from it and way along it, as shares of the picture."""
        thread = 0.5 + 0.5 * np.cos(2 * np.pi * along / pitch)
        return 0.17 * np.exp(-(distance / 0.0011) ** 2) * (thread - 0.25) - 0.07 * np.exp(-(distance / 0.0028) ** 2)

    on_crown = (y > CROWN_TOP) & (y < 1)
    angles = np.linspace(-np.pi, np.pi, 2001)
    angle = np.interp(x, around_u(angles), angles)
    up = (CROWN_RIM - y) / (CROWN_RIM - CROWN_TOP)
    narrow = np.cos(np.clip(up, 0, 1) * np.pi / 2) ** 0.8 + 0.02
    for seam in np.arange(-3, 4) * np.pi / 3:
        aside = (x - around_u(seam)) * narrow
        grey -= on_crown * 0.28 * np.exp(-(aside / 0.0016) ** 2)
        for side in (-1, 1):
            grey += on_crown * stitch(aside - side * 0.0085, y)
    for row in (0.010, 0.022):
        grey += on_crown * stitch(CROWN_RIM - row - y, x)
    grey -= on_crown * 0.16 * (1 - smoothstep(CROWN_RIM - y, 0, 0.012))
    for panel in (np.arange(-3, 3) + 0.5) * np.pi / 3:
        away = np.hypot((x - around_u(panel)) * np.cos(0.55 * np.pi / 2) ** 0.8, y - (CROWN_RIM + 0.60 * (CROWN_TOP - CROWN_RIM)))
        grey += on_crown * (0.14 * bump(away, 0.0075, 0.0022) - 0.36 * (away < 0.0048))

    for place in (UNDERSIDE, UPPER_SIDE):
        left, top, right, bottom = place
        across, out = ((x - left) / (right - left) - 0.5) / 0.495, (y - top) / (bottom - top)
        here = (abs(across) <= 1.02) & (out >= -0.02) & (out <= 1.02)
        for row in (0.10, 0.26, 0.42, 0.58, 0.74, 0.93):
            grey += here * stitch((out - row) * (bottom - top), x)
        grey -= here * 0.10 * (1 - smoothstep(out, 0, 0.10))          # the shade where visor and crown meet
    return np.clip(grey, 0, 1)


def main():
    points, uvs, quads = build()
    points = points - [0, RAISED, 0]
    triangles = np.concatenate([quads[:, [0, 1, 2]], quads[:, [0, 2, 3]]])
    flat = np.linalg.norm(np.cross(points[triangles[:, 1]] - points[triangles[:, 0]],
                                   points[triangles[:, 2]] - points[triangles[:, 0]]), axis=1) < 1e-12
    glb.write(CINEMATIC_ASSETS / "cap.glb", "podium-cap", triangles[~flat], points, normals(points, quads), uvs)
    Image.fromarray((detail() * 255 + 0.5).astype(np.uint8)).convert("RGB").save(
        CINEMATIC_ASSETS / "cap-detail.webp", quality=82, method=6)
    print(f"cap: {(~flat).sum()} triangles")


if __name__ == "__main__":
    main()
