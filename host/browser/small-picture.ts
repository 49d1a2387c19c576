import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsPipe } from "./devtools-pipe.ts";

const longestMs = 3000;

/**
 * What the page shows now, as a JPEG of at most this width; null when it doesn't draw. It comes from a stream of its
 * own: a screenshot of another size would make the page flicker wherever it is shown.
 */
export async function takeSmallPicture(pipe: DevToolsPipe, targetId: string, maxWidth: number): Promise<Buffer | null> {
  const browser = pipe.session();
  const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
  const session = pipe.session(sessionId);
  try {
    const picture = new Promise<string>((resolve) => session.on("Page.screencastFrame", ({ data }) => resolve(data)));
    await session.send("Page.startScreencast", { format: "jpeg", quality: 70, maxWidth, maxHeight: 2 * maxWidth });
    const data = await Promise.race([picture, sleep(longestMs, null, { ref: false })]);
    return data ? Buffer.from(data, "base64") : null;
  } finally {
    browser.send("Target.detachFromTarget", { sessionId }).catch(() => {});
    pipe.endSession(sessionId);
  }
}
