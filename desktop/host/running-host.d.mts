export const SHOW_PANEL_PATH: string;
export function showRunningPanel(port: number): Promise<boolean>;
