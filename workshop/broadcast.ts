// The whole picture as viewers see it: every region where it stands by default, like sources in the streaming software.

import { DEFAULT_REGION_POSITIONS } from "../contract/configuration";
import { REGION_SIZES, REGIONS, type Region } from "../contract/regions";
import { alignmentTransform } from "../desktop/ui/region-geometry";

export const BROADCAST_PATH = "/broadcast.html";

export function broadcastPage(): string {
  return `<!doctype html><style>
    body { margin: 0; overflow: hidden; }
    iframe { position: absolute; border: 0; }
  </style>${REGIONS.toReversed().map(source).join("")}`;
}

function source(region: Region): string {
  const { width, height } = REGION_SIZES[region];
  const position = DEFAULT_REGION_POSITIONS[region];
  const style = `left: ${position.x * 100}%; top: ${position.y * 100}%; transform: ${alignmentTransform(position)}`;
  return `<iframe src="/${region}.html?target=obs" width="${width}" height="${height}" style="${style}"></iframe>`;
}
