"""Land, light and everything that stands around the road."""
import math
import random

import bpy
import numpy as np

import materials
from materials import Material, grey
from nodes import writer
from road import HALF_WIDTH

EXPOSURE = -1.1
SKY = 2.6
SUN = dict(height=14, turn=128)      # degrees; it stands behind the camera, on the right


def build(road):
    light()
    ground(road)
    kerbs(road)
    barrier()
    stand()
    woods()


def light():
    world = bpy.context.scene.world = bpy.data.worlds.new("sky")
    world.use_nodes = True
    tree = world.node_tree
    node = writer(tree)
    daylight = node("TexSky", sky_type="NISHITA", sun_disc=False, sun_elevation=math.radians(SUN["height"]),
                    sun_rotation=math.radians(SUN["turn"]), dust_density=1.6, ozone_density=1.6).outputs[0]
    # What is seen of the sky is painted: warm above the land, and clear where the map lies over it.
    way = node("TexCoord").outputs["Generated"]
    seen = node("ValToRGB", node("SeparateXYZ", way).outputs[2])
    stops = seen.color_ramp.elements
    stops[0].position, stops[0].color = 0, (1, .62, .34, 1)
    stops[1].position, stops[1].color = .34, (.05, .14, .36, 1)
    for position, colour in ((.03, (.95, .66, .42, 1)), (.068, (.58, .58, .58, 1)), (.125, (.21, .36, .57, 1))):
        stops.new(position).color = colour
    stretched = node("Mapping", way)
    stretched.inputs["Scale"].default_value = (2.2, 2.2, 17)
    noise = node("TexNoise", stretched.outputs[0])
    noise.inputs["Scale"].default_value, noise.inputs["Detail"].default_value = 2.3, 6
    noise.inputs["Distortion"].default_value = .5
    cloud = node("MapRange", noise.outputs[0], .56, .80, 0., .50).outputs[0]
    painted = node("MixRGB", cloud, seen.outputs[0], (1, .70, .48, 1)).outputs[0]
    painted = node("MixRGB", 1., painted, (SKY, SKY, SKY, 1), blend_type="MULTIPLY").outputs[0]
    lit = node("Background", daylight, .30).outputs[0]
    shown = node("Background", painted, 1.).outputs[0]
    both = node("MixShader", node("LightPath").outputs["Is Camera Ray"], lit, shown).outputs[0]
    tree.links.new(both, tree.nodes["World Output"].inputs[0])

    lamp = bpy.data.lights.new("sun", "SUN")
    lamp.energy, lamp.angle, lamp.color = 17, math.radians(.8), (1, .74, .48)
    sun = bpy.data.objects.new("sun", lamp)
    bpy.context.scene.collection.objects.link(sun)
    # The sky's turn counts from y, clockwise.
    sun.rotation_euler = (math.radians(90 - SUN["height"]), 0, math.radians(180 - SUN["turn"]))


def mesh(name, points, faces, material, smooth=False):
    made = bpy.data.meshes.new(name)
    made.from_pydata([tuple(map(float, p)) for p in points], [], faces)
    made.materials.append(material)
    if smooth:
        made.polygons.foreach_set("use_smooth", np.ones(len(made.polygons), bool))
    part = bpy.data.objects.new(name, made)
    bpy.context.scene.collection.objects.link(part)
    return part


def band(name, pairs, height, material):
    points = [(x, y, height) for one, other, _ in pairs for x, y, _ in (one, other)]
    return mesh(name, points, [(2 * i, 2 * i + 1, 2 * i + 3, 2 * i + 2) for i in range(len(pairs) - 1)], material)


def surface(name, dark, light, scale, rough=.9, bump=0., stretch=(1, 1, 1), spec=.3):
    """Two colours that run into each other, with a finer grain over both."""
    m = Material(name)
    at = m.node("Mapping", {"Vector": m.node("TexCoord").outputs["Object"], "Scale": stretch}).outputs[0]
    coarse = m.node("TexNoise", {"Vector": at, "Scale": scale, "Detail": 6.}).outputs[0]
    fine = m.node("TexNoise", {"Vector": at, "Scale": scale * 23, "Detail": 3.}).outputs[0]
    share = m.node("MapRange", [m.math("MULTIPLY_ADD", fine, .6, m.math("MULTIPLY", coarse, .7)), .45, .85, 0., 1.]).outputs[0]
    inputs = {"Base Color": m.colour(share, (*dark, 1), (*light, 1)), "Roughness": rough, "Specular": spec}
    if bump:
        inputs["Normal"] = m.node("Bump", {"Height": fine, "Strength": bump, "Distance": .02}).outputs[0]
    m.node("OutputMaterial", [m.node("BsdfPrincipled", inputs).outputs[0]])
    return m.material


def ground(road):
    grass = surface("grass", (.035, .060, .012), (.105, .130, .034), .12, rough=1., spec=.1)
    mesh("grass", [(-900, -40, -.03), (900, -40, -.03), (900, 1800, -.03), (-900, 1800, -.03)], [(0, 1, 2, 3)], grass)
    asphalt = surface("asphalt", (.060, .060, .064), (.088, .087, .088), .35, rough=.62, bump=.25)
    run_off = surface("run-off", (.105, .104, .106), (.135, .133, .132), .22, rough=.8, bump=.2)
    # On this side there is nothing but asphalt.
    mesh("run-off", [(-60, -5, -.02), (60, -5, -.02), (44, 26, -.02), (10, 34, -.02), (-13, 40, -.02), (-20, 62, -.02),
                     (-60, 70, -.02)], [tuple(range(7))], run_off)
    band("road", road.strip(-HALF_WIDTH, HALF_WIDTH), 0, asphalt)
    rubber = surface("rubber", (.028, .028, .030), (.050, .050, .052), .5, rough=.5)
    for aside in (-1.5, .3):
        band("rubber", road.strip(aside, aside + .8), .004, rubber)
    white = surface("line", (.55, .55, .53), (.72, .72, .70), .8, rough=.6)
    for side in (-1, 1):
        band("line", road.strip(side * (HALF_WIDTH - .45), side * (HALF_WIDTH - .25)), .006, white)


def kerbs(road):
    red = surface("red kerb", (.42, .012, .010), (.60, .022, .016), 1.5, rough=.5)
    white = surface("white kerb", (.60, .60, .58), (.78, .78, .76), 1.5, rough=.5)
    stretches = [(-HALF_WIDTH - 1.1, -HALF_WIDTH, 12, 62), (HALF_WIDTH, HALF_WIDTH + 1.1, 62, 110),
                 (-HALF_WIDTH - 1.1, -HALF_WIDTH, -40, 12)]
    for inner, outer, start, end in stretches:
        for number, at in enumerate(np.arange(start, end, 1.6)):
            pairs = road.strip(inner, outer, at, at + 1.61, .4)
            band("kerb", pairs + road.strip(inner, outer, at + 1.6, at + 1.61, .4), .012, (red, white)[number % 2])


def barrier():
    """Rail, boards and a fence behind the corner's outside and along the land beyond it."""
    rail = materials.plain("rail", color=grey(.42), rough=.45, metal=.6)
    post = materials.plain("post", color=grey(.25), rough=.6)
    board = advertising()
    fence = wire()
    line = [(-70, 62), (-34, 78), (-16, 96), (4, 118), (26, 148), (60, 190), (130, 250)]
    for (left, near), (right, far) in zip(line, line[1:]):
        along = math.hypot(right - left, far - near)
        wall = mesh("boards", [(0, 0, .1), (along, 0, .1), (along, 0, 1.15), (0, 0, 1.15)], [(0, 1, 2, 3)], board)
        high = mesh("fence", [(0, .3, 1.1), (along, .3, 1.1), (along, .3, 3.6), (0, .3, 3.6)], [(0, 1, 2, 3)], fence)
        top = mesh("rail", [(0, -.02, 1.15), (along, -.02, 1.15), (along, -.02, 1.25), (0, -.02, 1.25)], [(0, 1, 2, 3)], rail)
        points = [(x + side, .3, z) for x in np.arange(0, along, 4)
                  for side, z in ((-.05, 0), (.05, 0), (.05, 3.7), (-.05, 3.7))]
        posts = mesh("posts", points, [tuple(range(i, i + 4)) for i in range(0, len(points), 4)], post)
        for part in (wall, high, top, posts):
            part.location = (left, near, 0)
            part.rotation_euler = (0, 0, math.atan2(far - near, right - left))


def advertising():
    """The program's name over and over, on boards that are dark, red or light by turns."""
    m = Material("advertising")
    x, _, z = m.position()
    number = m.math("FLOOR", m.math("DIVIDE", x, 7.))
    kind = m.math("MODULO", number, 3.)
    colour = m.colour(m.math("COMPARE", kind, 1., .1), (.016, .016, .022, 1), (.62, .020, .014, 1))
    colour = m.colour(m.math("COMPARE", kind, 2., .1), colour, (.70, .70, .69, 1))
    ink = m.colour(m.math("COMPARE", kind, 2., .1), grey(.80), (.02, .02, .03, 1))
    height = .62
    width = height * materials.aspect("tarvel")
    u = m.math("ADD", .5, m.math("DIVIDE", m.math("SUBTRACT", m.math("SUBTRACT", x, m.math("MULTIPLY", number, 7.)), 3.5), width))
    word = m.word("tarvel", u, m.share(z, .32, height))
    m.node("OutputMaterial", [m.node("BsdfPrincipled", {"Base Color": m.colour(word, colour, ink), "Roughness": .5}).outputs[0]])
    return m.material


def wire():
    m = Material("wire")
    clear = m.node("BsdfTransparent", [grey(1)]).outputs[0]
    m.node("OutputMaterial", [m.mix(.16, clear, m.diffuse(grey(.25)))])
    return m.material


def stand():
    """Rows of people under a roof."""
    crowd = people()
    concrete = surface("concrete", (.30, .29, .28), (.42, .41, .39), .2)
    roof = materials.plain("roof", color=(.72, .73, .75, 1), rough=.5)
    shade = materials.plain("shade", color=grey(.06), rough=.9)
    for middle, far, length, turn in ((-42, 150, 58, 14), (30, 262, 60, 24)):
        half = length / 2
        parts = [
            mesh("crowd", [(-half, 0, 2.2), (half, 0, 2.2), (half, 13, 9.4), (-half, 13, 9.4)], [(0, 1, 2, 3)], crowd),
            mesh("front", [(-half, 0, 0), (half, 0, 0), (half, 0, 2.4), (-half, 0, 2.4)], [(0, 1, 2, 3)], concrete),
            mesh("back", [(-half, 14, 0), (half, 14, 0), (half, 14, 13), (-half, 14, 13)], [(0, 1, 2, 3)], shade),
            mesh("roof", [(-half - 1, 1, 12.6), (half + 1, 1, 12.6), (half + 1, 15, 13.4), (-half - 1, 15, 13.4),
                          (-half - 1, 1, 13.3), (half + 1, 1, 13.3), (half + 1, 15, 14.1), (-half - 1, 15, 14.1)],
                 [(0, 1, 2, 3), (4, 5, 6, 7), (0, 1, 5, 4), (1, 2, 6, 5), (0, 3, 7, 4)], roof),
        ]
        for x in np.linspace(-half, half, 9):
            parts.append(mesh("pillar", [(x - .2, 9, 0), (x + .2, 9, 0), (x + .2, 9, 13), (x - .2, 9, 13)],
                              [(0, 1, 2, 3)], roof))
        for part in parts:
            part.location, part.rotation_euler = (middle, far, 0), (0, 0, math.radians(turn))


def people():
    m = Material("people")
    at = m.node("Mapping", {"Vector": m.node("TexCoord").outputs["Object"], "Scale": (1.7, 1.25, 0)}).outputs[0]
    cells = m.node("TexVoronoi", {"Vector": at, "Scale": 1., "Randomness": .55})
    shirt = m.node("HueSaturation", {"Saturation": .62, "Value": .75, "Color": cells.outputs["Color"]}).outputs[0]
    someone = m.math("LESS_THAN", cells.outputs["Distance"], .40)
    m.node("OutputMaterial", [m.diffuse(m.colour(someone, grey(.06), shirt))])
    return m.material


def woods():
    """Few different trees, each many times: they are far away, and not sharp."""
    chance = random.Random(5)
    leaves = [surface(f"leaves {i}", dark, light, 1.1, rough=1., spec=.1) for i, (dark, light) in enumerate((
        ((.010, .022, .005), (.060, .085, .018)), ((.016, .028, .007), (.085, .095, .022)),
        ((.008, .018, .006), (.040, .062, .020))))]
    kinds = [tree(leaf, chance) for leaf in leaves for _ in range(2)]
    places = [(x + chance.uniform(-3, 3), 232 + .10 * abs(x) + chance.uniform(-8, 26)) for x in range(-190, 200, 4)]
    places += [(x + chance.uniform(-4, 4), 300 + chance.uniform(0, 60)) for x in range(-240, 260, 5)]
    places += [(x, y) for x, y in ((-58, 118), (-66, 126), (-50, 130), (-74, 112), (-62, 138), (66, 176), (74, 182), (84, 190))]
    for x, y in places:
        copy = bpy.data.objects.new("tree", chance.choice(kinds))
        bpy.context.scene.collection.objects.link(copy)
        size = chance.uniform(.75, 1.25) * (1 if x < 30 else .8)
        copy.location, copy.scale = (x, y, 0), (size, size, size * chance.uniform(.9, 1.2))
        copy.rotation_euler = (0, 0, chance.uniform(0, 6.3))
    hills = surface("hills", (.030, .050, .030), (.060, .080, .045), .01, rough=1., spec=0.)
    points = [(x, 1500, z) for x in range(-900, 901, 30)
              for z in (-5, 46 + 22 * math.sin(x * .0041 + .6) + 9 * math.sin(x * .013) + 3 * math.sin(x * .051))]
    mesh("hills", points, [(2 * i, 2 * i + 1, 2 * i + 3, 2 * i + 2) for i in range(len(points) // 2 - 1)], hills)


def tree(leaf, chance):
    """A crown of many small tufts."""
    points, faces = [], []
    for _ in range(420):
        around, up = chance.uniform(0, 2 * math.pi), chance.uniform(-1, 1)
        far = 1 - .28 * chance.random()**2
        flat = math.sqrt(1 - up * up) * far
        x, y, z = 3.4 * flat * math.cos(around), 3.4 * flat * math.sin(around), 5.6 + 3.9 * up * far
        size = chance.uniform(.45, .95)
        start = len(points)
        points += [(x + size * chance.uniform(-1, 1), y + size * chance.uniform(-1, 1), z + size * chance.uniform(-1, 1))
                   for _ in range(5)]
        faces += [(start, start + 1, start + 2), (start, start + 2, start + 3), (start + 1, start + 3, start + 4)]
    made = bpy.data.meshes.new("tree")
    made.from_pydata(points, [], faces)
    made.materials.append(leaf)
    return made
