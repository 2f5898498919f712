// Many small parts as one geometry, which is drawn at once.
import { type BufferGeometry, Color, Float32BufferAttribute } from "three";
import { mergeGeometries } from "three/addons/utils/BufferGeometryUtils.js";

export interface Part<Tag> {
  geometry: BufferGeometry;
  tag: Tag;
}

/** The parts are used up. `tags` has that of each vertex. */
export function mergeParts<Tag>(parts: readonly Part<Tag>[]): { geometry: BufferGeometry; tags: Tag[] } {
  const plain = parts.map(({ geometry }) => {
    const separate = geometry.index ? geometry.toNonIndexed() : geometry;
    if (separate !== geometry) geometry.dispose();
    for (const name of Object.keys(separate.attributes)) {
      if (name !== "position" && name !== "normal") separate.deleteAttribute(name);
    }
    return separate;
  });
  const geometry = mergeGeometries(plain);
  const tags = plain.flatMap((part, i) =>
    new Array<Tag>(part.getAttribute("position").count).fill(parts[i]!.tag),
  );
  for (const part of plain) part.dispose();
  return { geometry, tags };
}

/** Gives each vertex the colour of its tag. */
export function paintVertices<Tag>(
  geometry: BufferGeometry,
  tags: readonly Tag[],
  colourOf: (tag: Tag) => string,
): BufferGeometry {
  const colours = new Map<Tag, Color>();
  const values = new Float32Array(tags.length * 3);
  for (const [vertex, tag] of tags.entries()) {
    let colour = colours.get(tag);
    if (!colour) colours.set(tag, (colour = new Color(colourOf(tag))));
    colour.toArray(values, vertex * 3);
  }
  geometry.setAttribute("color", new Float32BufferAttribute(values, 3));
  return geometry;
}
