/** Tells camera groups apart for host and panel alike: the simulator writes "TV 1" on some circuits. */
export function cameraKey(groupName: string): string {
  return groupName.replace(/\s/g, "").toLowerCase();
}
