"""Short hair for the plain cap of the ceremony, fitted to the driver's head and pressed flat where the cap sits."""
import numpy as np
from PIL import Image, ImageFilter
from scipy.ndimage import gaussian_filter

from files import geometry, write
from human import HEAD_Y, PACKAGE, STANDING_ASSETS, STEPS, Human
from wardrobe import Garment

STYLE = "hair/short02"
# The inside of the cap's crown: its middle, and how far it reaches to the side, up, forward and back.
CAP = np.array([0, 0.161, 0.047])
SIDE, UP, FRONT, BACK = 0.0850, 0.0900, 0.1200, 0.0890


def under_cap(hair):
    from_middle = hair - CAP
    deep = np.where(from_middle[:, 2] > 0, FRONT, BACK)
    reach = np.linalg.norm(from_middle / np.stack([np.full(len(hair), SIDE), np.full(len(hair), UP), deep], 1), axis=1)
    above = np.clip(from_middle[:, 1] / 0.012, 0, 1)
    return CAP + from_middle * (1 - above * (1 - 1 / np.maximum(reach, 1)))[:, None]


def main():
    human = Human()
    _, scale = human.driver()
    head = np.load(STEPS / "skin.npz")["head"]
    worn = Garment(human, head + [0, HEAD_Y, 0], scale, f"{STYLE}/short02")
    write(STANDING_ASSETS / "male-hair.json",
          geometry("hair", under_cap(worn.vertices - [0, HEAD_Y, 0]), worn.quads, worn.uvs))

    picture = Image.open(PACKAGE / f"public/data/proxies/{STYLE}/textures/short02_diffuse.png").convert("RGBA")
    pixels = np.asarray(picture).copy()
    pixels[480:] = 0                                       # the package's name stands below the hair
    large = Image.fromarray(pixels).resize((1536, 1536), Image.LANCZOS).filter(ImageFilter.UnsharpMask(2.5, 120, 0))
    colour = np.asarray(large).astype(float) / 255
    grey = colour[..., :3].mean(-1, keepdims=True)
    # The scenes bring the colour of the hair; the picture brings its strands.
    colour[..., :3] = np.clip(1.9 * (0.35 * colour[..., :3] + 0.65 * grey), 0, 1)
    Image.fromarray((colour * 255).astype(np.uint8)).save(
        STANDING_ASSETS / "male-hair.webp", quality=82, method=6, exact=True)

    height = np.asarray(large.resize((1024, 1024), Image.LANCZOS).convert("L")).astype(float) / 255
    down, right = np.gradient(gaussian_filter(height, 0.8) * 6)
    slope = np.stack([-right, down, np.ones_like(right)], -1)
    slope /= np.linalg.norm(slope, axis=-1, keepdims=True)
    Image.fromarray(((slope * 0.5 + 0.5) * 255).astype(np.uint8)).save(
        STANDING_ASSETS / "male-hair-normal.webp", quality=80, method=6)


if __name__ == "__main__":
    main()
