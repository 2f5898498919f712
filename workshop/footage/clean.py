"""Takes the grain out of a picture. Debian's Blender comes without its denoiser."""
import numpy as np
from scipy.ndimage import gaussian_filter, uniform_filter

REACH = 5        # pixels to each side in which a spot looks for others like it
SPOT = 5


def clean(picture, grain):
    """`grain` is how far two pixels of the same surface may differ, in shares of white."""
    return soften_speckles(means_of_equals(picture, grain))


def means_of_equals(picture, grain):
    total, weights = np.zeros_like(picture), np.zeros(picture.shape[:2], np.float32)
    for down in range(-REACH, REACH + 1):
        for across in range(-REACH, REACH + 1):
            other = np.roll(picture, (down, across), (0, 1))
            differs = uniform_filter(((other - picture)**2).mean(2), SPOT)
            # Two equal spots differ by twice the grain.
            weight = np.exp(-np.maximum(differs - 2 * grain**2, 0) / (.8 * grain)**2)
            total += other * weight[..., None]
            weights += weight
    return total / weights[..., None]


def soften_speckles(picture):
    """What passed while the shutter was open is speckled, and like nothing else. Edges and letters change along one way only."""
    grey = picture.mean(2)
    ways = [np.abs(grey - np.roll(grey, way, (0, 1))) for way in ((0, 1), (1, 0), (1, 1), (1, -1))]
    least = np.min([uniform_filter(way, 9) for way in ways], 0)
    speckled = gaussian_filter(np.clip((least - .03) / .022, 0, 1), 3)[..., None]
    return picture + (gaussian_filter(picture, (2.2, 2.2, 0)) - picture) * speckled
