import type { Locator } from "@playwright/test";
import type { DockedWebviewElement } from "../../src/platform/docked-webview/docked-webview-element.ts";

/** In a world of its own, past what the page's scripts define. */
export function runIn<Result>(docked: Locator, code: string): Promise<Result> {
  return docked.evaluate(
    (view, script) => (view as DockedWebviewElement).executeJavaScriptInIsolatedWorld(777, [{ code: script }]),
    code,
  ) as Promise<Result>;
}

/** What the docked page says; nothing while it is on its way. */
export function textOf(docked: Locator): Promise<string> {
  return runIn<string>(docked, "document.body.innerText").catch(() => "");
}

export async function clickIn(docked: Locator, selector: string, clickCount = 1): Promise<void> {
  await docked.click({ position: await centreOf(docked, selector), clickCount });
}

/** Where it is shown in the dock. */
export async function centreOf(docked: Locator, selector: string): Promise<{ x: number; y: number }> {
  const centre = `{ const box = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect();
    ({ x: box.x + box.width / 2, y: box.y + box.height / 2 }) }`;
  const { x, y } = await runIn<{ x: number; y: number }>(docked, centre);
  const scale = await docked.evaluate((view) => (view as DockedWebviewElement).fittedPage.scale);
  return { x: x * scale, y: y * scale };
}
