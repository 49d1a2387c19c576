import { controls, type SignInControl } from "./controls.ts";

/** Where a control can be hit. */
export type ReachedControl = { x: number; y: number } | { problem: string };

/** Brings what was found into the middle of the view, and waits a moment for a button that is switched on only when the fields are filled. */
export async function reachControl(name: SignInControl): Promise<ReachedControl> {
  const element = controls[name] as HTMLInputElement | undefined;
  if (!element?.isConnected) return { problem: "The page has changed." };
  const isOff = () => element.disabled || element.getAttribute("aria-disabled") === "true";
  for (let waits = 0; waits < 15 && isOff(); waits += 1) await new Promise((resolve) => setTimeout(resolve, 100));
  if (isOff()) return { problem: "The button to go on stays switched off." };

  // Many forms can show what was typed, and neither readings nor pictures may.
  if (name === "passwordField" || name === "repeatField") element.style.setProperty("-webkit-text-security", "disc", "important");
  element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const isField = name.endsWith("Field");
  if (isField) element.focus({ preventScroll: true });
  await new Promise((resolve) => setTimeout(resolve, 50));

  const { left, top, width, height } = element.getBoundingClientRect();
  // Buttons that show a password lie at the end of its field.
  const x = left + (isField ? Math.min(width / 2, 48) : width / 2);
  const y = top + height / 2;
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
  const isHit = hit === null || element.contains(hit) || hit.contains(element) || [...(element.labels ?? [])].some((label) => label.contains(hit));
  if (isHit) return raiseToDocument(element, { x, y });
  const words = (hit as HTMLElement).innerText?.replace(/\s+/g, " ").trim().slice(0, 60);
  return { problem: `The sign-in form is covered by ${words ? `"${words}"` : "another element"}. Deal with that first.` };
}

/** The form may stand in a frame of the document that this runs in, which may be a frame itself. */
function raiseToDocument(element: Element, { x, y }: { x: number; y: number }): { x: number; y: number } {
  const point = { x, y };
  for (let around = element.ownerDocument; around !== document;) {
    const frame = around.defaultView?.frameElement;
    if (!frame) break;
    const box = frame.getBoundingClientRect();
    point.x += box.left + frame.clientLeft;
    point.y += box.top + frame.clientTop;
    around = frame.ownerDocument;
  }
  return point;
}

/** Presses a control that the mouse didn't reach. */
export function clickControl(name: SignInControl): void {
  (controls[name] as HTMLElement | undefined)?.click();
}

/** Of what stands in a field; nothing when the page has gone on. */
export function readLength(name: "userField" | "passwordField" | "repeatField"): number | undefined {
  return controls[name]?.value.length;
}
