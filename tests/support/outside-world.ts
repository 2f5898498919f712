// Stands in for the internet, beside a server of the operator's own that no page from there may ever reach.

import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";

export interface OutsideWorld {
  /** A page to show. Others are "/missing", "/redirect" to the operator's own server, "/hangs-once", and "/moves" all the time. */
  dashboard: string;
  /** The service that the chat comes from, without a slash at the end. */
  chatService: string;
  operatorsOwn: string;
  /** What the operator's own server was asked for. */
  askedOfOwn: readonly string[];
  close(): void;
}

export async function openOutsideWorld(): Promise<OutsideWorld> {
  const askedOfOwn: string[] = [];
  const own = createServer((request, response) => {
    askedOfOwn.push(request.url!);
    response.end("the operator's own");
  });
  const operatorsOwn = await listen(own);

  let hasHung = false;
  const outside = createServer((request, response) => {
    const { pathname } = new URL(request.url!, "http://stand-in");
    response.setHeader("Content-Type", "text/html");
    if (pathname === "/redirect") {
      response.writeHead(302, { Location: operatorsOwn }).end();
    } else if (pathname === "/hangs-once" && !hasHung) {
      hasHung = true;
      response.end("<script>setTimeout(() => { for (;;); }, 500)</script>");
    } else if (pathname === "/moves") {
      response.end("<marquee>moves</marquee>");
    } else if (pathname.startsWith("/widgets/") && !pathname.endsWith("nobodys")) {
      response.setHeader("Content-Security-Policy", "style-src 'none'");
      response.end(chatPage(operatorsOwn));
    } else {
      response.statusCode = /missing|nobodys/.test(pathname) ? 404 : 200;
      response.end(dashboardPage(operatorsOwn));
    }
  });
  const dashboard = await listen(outside);

  return {
    dashboard,
    chatService: dashboard.slice(0, -1),
    operatorsOwn,
    askedOfOwn,
    close() {
      outside.close();
      own.close();
    },
  };
}

async function listen(server: Server): Promise<string> {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
}

const chatPage = (operatorsOwn: string) =>
  `<body style="background: white"><div id="log"></div><img src="${operatorsOwn}chat">`;

/**
 * Half transparent red on the left, which turns green once a click's pop-up is gone. A bar grows by 11 pixels with each letter that
 * is typed, and turns blue when somebody scrolls. And it tries every way to the operator's own server.
 */
const dashboardPage = (
  operatorsOwn: string,
) => `<title>Dashboard</title><body style="margin: 0; height: 2000px">
  <div id="block" style="position: fixed; width: 100px; height: 100px; background: rgb(255 0 0 / 50%)"></div>
  <div id="bar" style="position: fixed; top: 105px; height: 10px; background: #00ff00"></div>
  <input style="position: fixed; left: 200px; top: 0; width: 200px; height: 40px">
  <iframe src="${operatorsOwn}frame" hidden></iframe><img src="${operatorsOwn}image" hidden>
  <script>
    document.querySelector("#block").onclick = ({ target }) => {
      const popUp = open("/");
      setInterval(() => popUp?.closed === false || (target.style.background = "#00ff00"), 50);
    };
    const bar = document.querySelector("#bar");
    onscroll = () => (bar.style.background = "#0000ff");
    document.querySelector("input").oninput = ({ target }) => (bar.style.width = target.value.length * 11 + "px");
    fetch("${operatorsOwn}fetch", { mode: "no-cors" }).catch(() => {});
    fetch("${operatorsOwn.replace("127.0.0.1", "localhost")}name", { mode: "no-cors" }).catch(() => {});
    new WebSocket("${operatorsOwn.replace("http", "ws")}socket");
    open("${operatorsOwn}popup");
  </script>`;
