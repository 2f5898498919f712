export type Wish = "showPanel" | "quit";
export const GRANTED: string;
export function userDataFolder(): string;
export function doorOf(folder: string): string;
export function askRunningHost(folder: string, wish: Wish): Promise<boolean>;
