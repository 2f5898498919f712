"""A race on a late summer's afternoon, for graphics to lie over: blender -b -P race.py -- gt race base WIDTHxHEIGHT SAMPLES

The camera stands at the origin and looks along y. What graphics cover is left quiet: the left edge, the sky on the right, and the
road below the cars.
"""
import importlib
import math
import os
import random
import sys
from pathlib import Path

import bpy
import numpy as np
from mathutils import Matrix

bpy.ops.wm.read_factory_settings(use_empty=True)      # before the imports: they already add materials
HERE = Path(__file__).parent
sys.path[:0] = [str(HERE), str(HERE.parent / "cars")]
import backdrop
import liveries
from clean import clean
from job import HEIGHT, OUT, SAMPLES, WIDTH
from road import Road

EYE = 2.75
SPEED = 34.                 # metres a second
FRAME = 1 / 100             # seconds; the shutter is open for a share of it
SHUTTER = .6
GRAIN = .32                 # of a picture with one sample

# How far behind the first one each car is, and how far from the middle of the road; then its number, colours and pattern.
CARS = [
    (1.5, .2, 7, "#e8ebee", "#d5121e", "#16181d", "a"),
    (9.6, -1.3, 23, "#0f4fc4", "#f2f4f6", "#ffb400", "d"),
    (15.2, 1.5, 41, "#ffbf0a", "#15171b", "#e9ecef", "a"),
    (24, -.2, 88, "#0c8a55", "#f1f3f2", "#d9e021", "c"),
    (31, 1.4, 16, "#d8420f", "#f6f3ee", "#1d2026", "b"),
    (39, -1.0, 52, "#20242c", "#19b5d8", "#eef1f3", "a"),
    (48, .8, 34, "#f3f4f5", "#1a3f9c", "#d5121e", "b"),
    (58, -.4, 71, "#9c1630", "#e9d9b0", "#15171b", "d"),
    (71, .9, 19, "#e9ecef", "#11836f", "#ff7a00", "c"),
    (83, 0, 63, "#f4c512", "#0d2f6d", "#f5f5f5", "a"),
]

road = Road()


def race():
    scene = bpy.context.scene
    importlib.import_module("gt_parts").build()
    model = list(scene.objects)
    for material in bpy.data.materials:
        liveries.colour(material)
    for place, (behind, aside, *livery) in enumerate(CARS):
        drive(model, behind, aside, liveries.of(*livery), random.Random(place))
    for part in model:
        bpy.data.objects.remove(part)


def drive(model, behind, aside, livery, chance):
    """A copy of the model that shares its meshes, and moves while the shutter is open."""
    copies = {part: part.copy() for part in model}
    car = bpy.data.objects.new("car", None)
    for part in (car, *copies.values()):
        bpy.context.scene.collection.objects.link(part)
    for part, copy in copies.items():
        copy.parent = copies.get(part.parent, car)
        copy.matrix_parent_inverse = Matrix.Identity(4)
        for name, value in livery.items():
            copy[name] = value
        if part.name.startswith("wheel"):
            turned = chance.uniform(0, 1.2)
            move(copy, "rotation_euler", lambda t: (0, turned + t * SPEED / .355, 0))
    lean = chance.uniform(-.006, .006)
    move(car, "location", lambda t: road.place(behind - t * SPEED, aside))
    move(car, "rotation_euler", lambda t: (lean, 0, road.heading(behind - t * SPEED)))


def move(thing, what, value):
    """`value` is a function of the seconds since the picture's middle."""
    for frame in (0, 1, 2):
        setattr(thing, what, value((frame - 1) * FRAME))
        thing.keyframe_insert(what, frame=frame)
    for curve in thing.animation_data.action.fcurves:
        for key in curve.keyframe_points:
            key.interpolation = "LINEAR"


def camera():
    view = bpy.data.cameras.new("camera")
    view.lens = 68
    view.clip_end = 3000
    view.dof.use_dof, view.dof.focus_distance, view.dof.aperture_fstop = True, 30, .75
    eye = bpy.context.scene.camera = bpy.data.objects.new("camera", view)
    bpy.context.scene.collection.objects.link(eye)
    eye.location = (0, 0, EYE)
    # It pans with the first cars, so that they are sharp and the land is not.
    first, *_ = CARS[0]

    def bearing(t):
        x, y, _ = road.place(first - t * SPEED, 0)
        return math.atan2(x, y)

    move(eye, "rotation_euler", lambda t: (math.radians(90 - 2), 0, bearing(0) - bearing(t)))


def render():
    scene = bpy.context.scene
    scene.frame_set(1)
    scene.render.engine = "CYCLES"
    scene.render.resolution_x, scene.render.resolution_y = WIDTH, HEIGHT
    scene.render.use_motion_blur, scene.render.motion_blur_shutter = True, SHUTTER
    scene.view_settings.view_transform, scene.view_settings.look = "Filmic", "Medium High Contrast"
    scene.view_settings.exposure = backdrop.EXPOSURE
    cycles = scene.cycles
    cycles.samples = SAMPLES
    cycles.use_adaptive_sampling, cycles.adaptive_threshold = True, .03
    cycles.max_bounces, cycles.diffuse_bounces, cycles.glossy_bounces, cycles.transparent_max_bounces = 5, 1, 3, 6
    cycles.sample_clamp_indirect, cycles.sample_clamp_direct = 2, 10
    cycles.caustics_reflective = cycles.caustics_refractive = False
    cycles.use_denoising = False
    scene.render.image_settings.file_format = "PNG"
    scene.render.filepath = str(OUT / "race.png")
    bpy.ops.render.render(write_still=True)


def keep(picture):
    """Without its grain, which would cost the file more than everything else."""
    image = bpy.data.images.load(str(OUT / "race.png"))
    pixels = np.empty(WIDTH * HEIGHT * 4, np.float32)
    image.pixels.foreach_get(pixels)
    pixels = pixels.reshape(HEIGHT, WIDTH, 4)
    pixels[..., :3] = clean(pixels[..., :3], GRAIN / math.sqrt(SAMPLES))
    image.pixels.foreach_set(pixels.ravel())
    image.filepath_raw, image.file_format = picture, "JPEG"
    image.save()


race()
backdrop.build(road)
camera()
render()
keep(os.environ["FOOTAGE"])
