/** Who has no simulator running may see a demonstration instead. Otherwise that shows the panel, too. */
export type Wish = "showPanel" | "demonstrate" | "quit";
export const GRANTED: string;
export function userDataFolder(): string;
export function doorOf(folder: string): string;
export function askRunningHost(folder: string, wish: Wish, version: string): Promise<string | undefined>;
