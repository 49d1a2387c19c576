import { getShellBridge } from "#platform/shell/shell-bridge.ts";

interface ScreenSource {
  captureCurrentScreenshotBase64?: () => Promise<string>;
}

/** Two screens that look alike have much the same print. Undefined where none can be taken. */
export async function captureScreenshotDhash(source: ScreenSource): Promise<string | undefined> {
  const computeHash = getShellBridge()?.computePerceptualDhash;
  if (!computeHash) return undefined;
  try {
    const picture = await source.captureCurrentScreenshotBase64?.();
    const print = picture ? await computeHash(picture) : undefined;
    return typeof print === "string" ? print : print?.hash;
  } catch {
    return undefined;
  }
}
