import type { FeedOptions } from "../ws-client";

/** For a page that stays open while Tarvel is updated: what it has yet to load is gone then. */
export function afterUpdate(loadAnew: () => void): NonNullable<FeedOptions["onReady"]> {
  let scripts: string | undefined;
  return (host) => {
    if (scripts !== undefined && host.scripts !== scripts) loadAnew();
    scripts = host.scripts;
  };
}
