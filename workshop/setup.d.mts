export const root: string;
export function run(command: string, args: string[], options?: object): number;
export function installPackages(): void;
export function installSystemPackages(...names: string[]): void;
export function findCommand(command: string): boolean;
export function needCommand(command: string, systemPackage?: string): void;
export function findBrowser(): string | undefined;
export function installBrowser(): string;
