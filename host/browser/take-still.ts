import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { DevToolsPipe } from "./devtools-pipe.ts";

export type PictureLimits = Pick<Protocol.Page.StartScreencastRequest, "format" | "quality" | "maxWidth" | "maxHeight">;

const longestMs = 3000;

/**
 * What the page shows now, no larger than the limits; null when it doesn't draw. It comes from a stream of its own: a
 * screenshot of another size would make the page flicker wherever it is shown.
 */
export async function takeStill(
  pipe: DevToolsPipe, targetId: string, limits: PictureLimits,
): Promise<Protocol.Page.ScreencastFrameEvent | null> {
  const browser = pipe.session();
  const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
  const session = pipe.session(sessionId);
  try {
    const picture = new Promise<Protocol.Page.ScreencastFrameEvent>((resolve) => session.on("Page.screencastFrame", resolve));
    await session.send("Page.startScreencast", limits);
    return await Promise.race([picture, sleep(longestMs, null, { ref: false })]);
  } finally {
    browser.send("Target.detachFromTarget", { sessionId }).catch(() => {});
    pipe.endSession(sessionId);
  }
}
