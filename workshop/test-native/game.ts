// Stands in for the game: a striped window that fills the screen and says where it was clicked.

// @ts-expect-error: installed only where the windows work
import { Application } from "@webviewjs/webview";

const STRIPES = "repeating-linear-gradient(45deg, #22aa77 0 40px, #ee8844 40px 80px)";
const PAGE = `<body style="margin: 0; height: 100vh; background: ${STRIPES}"
  onmousedown="ipc.postMessage('clicked at ' + event.clientX + ',' + event.clientY)">`;

const application = new Application();
await application.whenReady();
const window = application.createBrowserWindow({ title: "Game", decorations: false, maximized: true });
const view = window.createWebview({ html: PAGE });
// The window goes when nobody holds it any more.
Object.assign(globalThis, { held: [application, window, view] });
view.onIpcMessage(({ body }: { body: Buffer }) => console.log(body.toString()));
