// The part of the window library that is used here. It is not installed everywhere, so neither are its types.

import type { Monitor } from "./displays";

const LIBRARY = "@webviewjs/webview";
const PUMP_MS = 16;

export interface Application {
  whenReady(options: { interval: number }): Promise<void>;
  createWebContext(options: { dataDirectory: string }): WebContext;
  createBrowserWindow(options: Record<string, unknown>): NativeWindow;
  createTrayIcon(options: Record<string, unknown>): TrayIcon;
  on(event: "custom-menu-click", listener: (click: { customMenuEvent?: { id: string } }) => void): void;
}
export type WebContext = object;
export interface TrayIcon {
  setMenu(menu: object): void;
}
export interface NativeWindow {
  createWebview(options: Record<string, unknown>): Webview;
  getAvailableMonitors(): Monitor[];
  getPrimaryMonitor(): Monitor | null;
  setPosition(x: number, y: number): void;
  setSize(width: number, height: number): void;
  setIgnoreCursorEvents(ignore: boolean): void;
  setSkipTaskbar(skip: boolean): void;
  setWindowIcon(icon: Uint8Array): void;
  setTaskbarIcon(icon: Uint8Array): void;
  focus(): void;
  scaleFactor(): number;
  getNativeHandle(): bigint;
  on(event: "close", listener: (event: { preventDefault(): void }) => void): void;
  on(event: "scale-factor-changed", listener: () => void): void;
  dispose(): void;
}
export interface Webview {
  loadUrl(address: string): void;
  setBackgroundColor(red: number, green: number, blue: number, alpha: number): void;
  zoom(factor: number): void;
  evaluateScript(script: string): void;
  on(event: "page-load-finished", listener: () => void): void;
}

export async function openApplication(): Promise<Application> {
  const library: { Application: new () => Application } = await import(LIBRARY);
  const application = new library.Application();
  await application.whenReady({ interval: PUMP_MS });
  return application;
}
