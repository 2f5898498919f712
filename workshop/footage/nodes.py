"""Writing Blender's node trees in a line for each node."""
import bpy


def writer(tree):
    """Answers a function that adds a node. Its inputs are plain values or other nodes' outputs, in the order of its sockets."""
    def node(kind, *inputs, **settings):
        made = tree.nodes.new("ShaderNode" + kind)
        for name, value in settings.items():
            setattr(made, name, value)
        for socket, value in zip(made.inputs, inputs):
            if isinstance(value, bpy.types.NodeSocket):
                tree.links.new(value, socket)
            else:
                socket.default_value = value
        return made

    return node
