import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { callInTab } from "../../page/call-in-tab.ts";
import type { TargetBox } from "../../../in-page/aiming/box-of-target.ts";

const measuringPatienceMs = 1500;
/** A mouse that moves further while it is pressed drags or selects. */
const slackPixels = 5;

/** Tells when the owner clicks the step's target in the page himself. Gives back what ends that. */
export function followOwnersPress(page: DockedWebviewElement, onPress: () => void): () => void {
  const surface: HTMLElement = page;
  const end = new AbortController();
  const { signal } = end;
  // Measured before he clicks: by then, the target may be gone.
  let box: TargetBox | null = null;
  let isMeasuring = false;
  let press: { x: number; y: number; isOnTarget: boolean } | null = null;
  async function measure(): Promise<void> {
    if (isMeasuring) return;
    isMeasuring = true;
    const answer = await callInTab(page, "boxOfTarget", [], measuringPatienceMs);
    if (answer.ok) box = answer.value ?? null;
    isMeasuring = false;
  }

  void measure();
  surface.addEventListener("pointermove", () => void measure(), { signal });
  surface.addEventListener("pointerdown", ({ button, offsetX: x, offsetY: y }) => {
    press = button === 0 ? { x, y, isOnTarget: box !== null && isWithin(box, x / page.fittedPage.scale, y / page.fittedPage.scale) } : null;
  }, { signal });
  surface.addEventListener("click", ({ offsetX, offsetY }) => {
    if (press?.isOnTarget && Math.hypot(offsetX - press.x, offsetY - press.y) <= slackPixels) onPress();
  }, { signal });
  return () => end.abort();
}

function isWithin({ left, top, right, bottom }: TargetBox, x: number, y: number): boolean {
  return x >= left && x <= right && y >= top && y <= bottom;
}
