"""Colours on the cars, which the cars' own pictures leave to the host. Each copy of a car carries its own."""
from pathlib import Path

import bpy

from nodes import writer

DIGITS = Path("assets/cars/digits.png").resolve()
PATTERNS = "abcd"


def of(number, first, second, third, pattern):
    return {"tens": float(number // 10), "ones": float(number % 10), "first": linear(first), "second": linear(second), "third": linear(third),
            "pattern": float(PATTERNS.index(pattern))}


def linear(colour):
    values = [int(colour[i:i + 2], 16) / 255 for i in (1, 3, 5)]
    return [v / 12.92 if v <= .04045 else ((v + .055) / 1.055)**2.4 for v in values]


def number_on_door(node, own):
    """Two digits side by side on the door's plate, which `gt_body.py` has put there."""
    def math(operation, *values):
        return node("Math", *values, operation=operation).outputs[0]

    x, y, z = node("SeparateXYZ", node("TexCoord").outputs["Object"]).outputs
    image = bpy.data.images.load(str(DIGITS), check_existing=True)
    image.colorspace_settings.name = "Non-Color"
    # From 0 to 1 over both digits, whichever side one looks at.
    along = math("SUBTRACT", .5, math("DIVIDE", math("MULTIPLY", math("SUBTRACT", x, .155), math("SIGN", y)), .42))
    up = math("DIVIDE", math("SUBTRACT", z, .40), .335)
    ink = 0.
    for start, digit in ((0., "tens"), (.5, "ones")):
        across = math("MULTIPLY", math("SUBTRACT", along, start), 2.)
        at = node("CombineXYZ", math("DIVIDE", math("ADD", across, own(digit)["Fac"]), 10.), up).outputs[0]
        inside = math("MULTIPLY", math("COMPARE", across, .5, .5), math("COMPARE", up, .5, .5))
        edge = math("GREATER_THAN", node("TexImage", at, image=image, extension="CLIP").outputs[0], .5)
        ink = math("MAXIMUM", ink, math("MULTIPLY", edge, inside))
    return ink


def colour(material):
    """Paint is a clear coat over black there, and says beside the picture which of the three colours it has."""
    tree = material.node_tree
    outputs = {node.name: node.inputs["Color"] for node in tree.nodes if node.bl_idname == "ShaderNodeOutputAOV"}
    black = [node for node in tree.nodes if node.bl_idname == "ShaderNodeBsdfDiffuse"]
    if not outputs or not black:
        return

    node = writer(tree)

    def own(name):
        return node("Attribute", attribute_type="OBJECT", attribute_name=name).outputs

    def given(socket):
        return socket.links[0].from_socket if socket.is_linked else tuple(socket.default_value)

    def mix(share, one, other):
        return node("MixRGB", share, one, other).outputs[0]

    shares = given(outputs["pattern-a"])
    for number, pattern in enumerate(PATTERNS[1:], 1):
        is_it = node("Math", own("pattern")["Fac"], float(number), .1, operation="COMPARE").outputs[0]
        shares = mix(is_it, shares, given(outputs["pattern-" + pattern]))
    second, third = node("SeparateRGB", shares).outputs[1:3]
    paint = mix(third, mix(second, own("first")["Color"], own("second")["Color"]), own("third")["Color"])
    marks = given(outputs["marks"])
    if isinstance(marks, bpy.types.NodeSocket):
        plate, _, letters = node("SeparateRGB", marks).outputs
        paint = mix(letters, paint, own("third")["Color"])
        paint = mix(plate, paint, (.82, .82, .81, 1))
        if marks.node.inputs[0].is_linked:
            paint = mix(number_on_door(node, own), paint, (.012, .012, .016, 1))
    for surface in black:
        tree.links.new(paint, surface.inputs["Color"])
