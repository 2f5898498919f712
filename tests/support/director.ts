// The Director Cut page beside a race that stands still, whatever the host's own does.

import type { Page } from "playwright-core";
import type { DirectorStandIn } from "./director-host";

/** Everything else of the panel still comes from the real host. */
export async function standInForDirector(page: Page, { answer }: DirectorStandIn): Promise<void> {
  await page.routeWebSocket(/\/bridge/, (socket) => {
    const host = socket.connectToServer();
    socket.onMessage((text) => {
      const { id, operation, arguments: given } = JSON.parse(String(text));
      const result = answer(operation, given);
      if (result === undefined) host.send(text);
      else socket.send(JSON.stringify({ id, result }));
    });
  });
}
