import type { SignInWorld } from "./sign-in-form.ts";

export type SignInControl = keyof SignInWorld;

/** Where a control can be hit. */
export type ReachedControl = { x: number; y: number } | { problem: string };

/**
 * Runs in the page: brings what was found into the middle of the view, and waits a moment for a button that is
 * switched on only when the fields are filled.
 */
export async function reachControl(name: SignInControl): Promise<ReachedControl> {
  const element = (globalThis as SignInWorld)[name] as HTMLInputElement | undefined;
  if (!element?.isConnected) return { problem: "The page has changed." };
  const isOff = () => element.disabled || element.getAttribute("aria-disabled") === "true";
  for (let waits = 0; waits < 15 && isOff(); waits += 1) await new Promise((resolve) => setTimeout(resolve, 100));
  if (isOff()) return { problem: "The button to go on stays switched off." };

  // Many forms can show what was typed, and neither readings nor pictures may.
  if (name === "__vyraLoginPassEl" || name === "daravorLoginRepeatEl") element.style.setProperty("-webkit-text-security", "disc", "important");
  element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const isField = /(?:User|Pass|Repeat)El$/.test(name);
  if (isField) element.focus({ preventScroll: true });
  await new Promise((resolve) => setTimeout(resolve, 50));

  const { left, top, width, height } = element.getBoundingClientRect();
  // Buttons that show a password lie at the end of its field.
  let x = left + (isField ? Math.min(width / 2, 48) : width / 2);
  let y = top + height / 2;
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
  const isHit = hit === null || element.contains(hit) || hit.contains(element) || [...(element.labels ?? [])].some((label) => label.contains(hit));
  if (!isHit) {
    const words = (hit as HTMLElement).innerText?.replace(/\s+/g, " ").trim().slice(0, 60);
    return { problem: `The sign-in form is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.` };
  }
  // The script may run in a frame itself.
  for (let around = element.ownerDocument; around !== document;) {
    const frame = around.defaultView?.frameElement;
    if (!frame) break;
    const box = frame.getBoundingClientRect();
    x += box.left + frame.clientLeft;
    y += box.top + frame.clientTop;
    around = frame.ownerDocument;
  }
  return { x, y };
}

/** Runs in the page: presses a control that the mouse didn't reach. */
export function clickControl(name: SignInControl): void {
  ((globalThis as SignInWorld)[name] as HTMLElement | undefined)?.click();
}
